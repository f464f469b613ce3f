import { api } from '../../../shared/api'
import { collectResourceWarnings, hasResourceWarning } from '../../../shared/api/tolerant'
import { usePart } from '../../../shared/hooks/usePart'
import { getLanguage, type Translator } from '../../../shared/i18n'

export type SettingsParts = ReturnType<typeof useSettingsParts>

const asTold = (answer: unknown) => answer

/** What the sections show, each answer as it came: undefined until there is one. The account is read apart. */
export function useSettingsParts(accountRevision: number) {
  return {
    version: usePart('version', api.getVersion, asTold),
    cloud: usePart('cloud', () => api.getCloudMe(), asTold, [accountRevision]),
    update: usePart(
      'update',
      async () => (await window.webui?.getProductUpdateStatus?.()) ?? { status: 'unavailable' },
      asTold,
    ),
    shellUpdate: usePart('shellUpdate', api.getDesktopUpdateStatus, asTold),
    fennStatus: usePart('fenn', api.getFennStatus, asTold),
    fennPorts: usePart('fennPorts', api.getFennPorts, asTold),
    preferences: usePart('preferences', readPreferences, asTold),
    // The names of what is sold come in the operator's language.
    creditPackages: usePart('creditPackages', api.getCreditPackages, asTold, [getLanguage()]),
    computeHardware: usePart('computeHardware', api.getComputeHardware, asTold),
    setup: usePart('setup', api.getSetup, asTold),
    rsMotion: usePart('rsMotion', api.getRsFollowerMotion, asTold),
    huggingFace: usePart('huggingFace', api.getHuggingFaceSession, asTold),
  }
}

export interface ToldPreferences {
  /** When the reading began, on the page's clock. */
  readFrom: number
  preferences: unknown
}

const readPreferences = async (): Promise<ToldPreferences> => ({
  readFrom: performance.now(),
  preferences: await api.getPreferences(),
})

/** Why a whole part could not be read; empty when it was. What stands in its place must not be taken for the answer. */
export function unreadPart(parts: SettingsParts, name: keyof SettingsParts, t: Translator): string {
  const { value, loading, warning } = parts[name]
  if (value === undefined) return loading ? t('common.loading') : warning
  return collectResourceWarnings(name, value).find(({ key }) => key === name)?.message ?? ''
}

/** Whether somebody is signed in, as far as anybody can tell. */
export interface SettingsSession {
  cloud: unknown
  awaited: boolean
  unclear: boolean
}

export function settingsSession(parts: SettingsParts): SettingsSession {
  const { value: cloud, loading } = parts.cloud
  const awaited = cloud === undefined && loading
  const isDoubted = Object.entries(parts).some(([name, { value }]) =>
    hasResourceWarning(collectResourceWarnings(name, value), 'cloud'),
  )
  return { cloud, awaited, unclear: isDoubted || (cloud === undefined && !awaited) }
}
