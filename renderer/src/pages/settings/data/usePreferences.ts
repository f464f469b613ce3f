import { useEffect, useRef, useState } from 'react'
import { saveLanguage } from '../../../app/contexts/saveLanguage'
import { api } from '../../../shared/api'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { getLanguage, type Language } from '../../../shared/i18n'
import { asRecord } from '../../../shared/records/record'
import { preferenceBoolean, preferenceField } from '../../../shared/records/settingsRecord'
import type { ToldPreferences } from './useSettingsParts'

export interface Preferences {
  autoDownload: boolean
  /** Empty for an automatic choice, like the next one. */
  trainingHardware: string
  runHardware: string
  cloudEnvironment: 'production' | 'test'
}

const KEYS = {
  autoDownload: 'auto_download_cloud_assets',
  trainingHardware: 'training_hardware_id',
  runHardware: 'run_hardware_id',
  cloudEnvironment: 'cloud_environment',
} as const

function readPreferences(answer: unknown): Preferences {
  const preferences = asRecord(answer)
  return {
    autoDownload: preferenceBoolean(preferences, 'auto_download_cloud_assets', 'autoDownloadCloudAssets') ?? true,
    trainingHardware: preferenceField(preferences, 'training_hardware_id', 'trainingHardwareId'),
    runHardware: preferenceField(preferences, 'run_hardware_id', 'runHardwareId'),
    cloudEnvironment:
      preferenceField(preferences, 'cloud_environment', 'cloudEnvironment') === 'test' ? 'test' : 'production',
  }
}

/** What the operator prefers. A change shows at once, and goes back when the backend does not confirm it. */
export function usePreferences(told: ToldPreferences | undefined, action: AsyncAction) {
  const [shown, setShown] = useState(() => readPreferences({}))
  const saved = useRef(shown)
  const writes = useRef({ last: Promise.resolve(true), running: 0, endedAt: 0 })
  const newest = useRef<Partial<Record<keyof Preferences, unknown>>>({})

  useEffect(() => {
    // An answer that was under way while something was saved may still hold the earlier value.
    const { running, endedAt } = writes.current
    if (!told || running > 0 || told.readFrom < endedAt) return
    saved.current = readPreferences(told.preferences)
    setShown(saved.current)
  }, [told])

  function show<Name extends keyof Preferences>(name: Name, value: Preferences[Name]) {
    setShown((last) => ({ ...last, [name]: value }))
  }

  /** One after the other, so that the last choice is also the last to arrive. */
  function write(send: () => Promise<unknown>) {
    writes.current.last = writes.current.last.then(() => action.run(send))
    return writes.current.last
  }

  /** True when the backend holds the new value. */
  async function change<Name extends keyof Preferences>(name: Name, value: Preferences[Name]): Promise<boolean> {
    show(name, value)
    writes.current.running++
    const written = write(() => api.updatePreferences({ [KEYS[name]]: value }))
    newest.current[name] = written
    const isSaved = await written
    writes.current.running--
    writes.current.endedAt = performance.now()
    if (isSaved) saved.current = { ...saved.current, [name]: value }
    // A newer choice decides for itself.
    else if (newest.current[name] === written) show(name, saved.current[name])
    return isSaved
  }

  // The page itself tells its language, which the top bar changes as well.
  return {
    ...shown,
    language: getLanguage(),
    change,
    changeLanguage: (language: Language) => write(() => saveLanguage(language)),
  }
}

export interface PreferencesState extends ReturnType<typeof usePreferences> {
  /** Why the saved ones could not be read; empty when they were. Until then, the usual ones stand in their place. */
  error: string
}
