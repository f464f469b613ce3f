import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { settingsSoftwareStatusLabel } from './settingsViewModel'

/** The two ways to a newer application: a release that it unpacks beside itself, or a whole new desktop application. */
export interface UpdateChannels {
  product: JsonObject
  /** What the last check offered as a new desktop application. */
  shellOffer: JsonObject
  shellStatus: JsonObject
}

/** What the shell around the page can do. */
export interface UpdateAbilities {
  checkProduct: boolean
  downloadProduct: boolean
  applyProduct: boolean
  rollBackProduct: boolean
  applyShell: boolean
}

export interface UpdateProgress {
  /** Null while nobody knows how much is done. */
  percent: number | null
  label: string
}

/** While there is a new desktop application, everything speaks of it and the release waits. */
export function isShellUpdateActive({ shellOffer, shellStatus }: UpdateChannels): boolean {
  return shellOffer.available === true || shellStatus.downloading === true || shellStatus.update_pending === true
}

export function buildUpdateViewModel(channels: UpdateChannels, abilities: UpdateAbilities, t: Translator) {
  const { product, shellOffer, shellStatus } = channels
  const shellActive = isShellUpdateActive(channels)
  const installerRequired = firstPresent(product, 'installer_required', 'installerRequired') === true
  const current = shellActive ? shellChannel(channels) : productChannel(product)
  const { available, downloading, ready } = current
  const allowed = (product.actions ?? {}) as JsonObject
  const canDownload = shellActive || (!installerRequired && allowed.can_download !== false && abilities.downloadProduct)
  const canApply = shellActive
    ? abilities.applyShell
    : !installerRequired && allowed.can_apply !== false && abilities.applyProduct

  return {
    status: updateStatusText(channels, current, installerRequired && !shellActive, t),
    installerRequired,
    progress: downloading ? (shellActive ? shellProgress(shellStatus, t) : productProgress(product, t)) : null,
    downloadUrl: str(shellActive ? shellOffer.url : firstPresent(product, 'download_url', 'downloadUrl'), ''),
    checkDisabled: !abilities.checkProduct || !abilities.applyShell,
    downloadDisabled: !canDownload || !available || ready || downloading,
    applyDisabled: !canApply || !ready || downloading,
    canRollBack:
      abilities.rollBackProduct && str(firstPresent(product, 'previous_release', 'previousRelease'), '') !== '',
  }
}

interface Channel {
  version: string
  available: boolean
  downloading: boolean
  /** Downloaded; only a restart is missing. */
  ready: boolean
}

function shellChannel({ shellOffer, shellStatus }: UpdateChannels): Channel {
  return {
    version: shellTargetVersion({ shellOffer, shellStatus }),
    available: shellOffer.available === true,
    downloading: shellStatus.downloading === true,
    ready: shellStatus.update_pending === true,
  }
}

export function shellTargetVersion({ shellOffer, shellStatus }: Omit<UpdateChannels, 'product'>): string {
  return str('version' in shellOffer ? shellOffer.version : shellStatus.pending_version, '')
}

export const productTargetVersion = (product: JsonObject) =>
  str(firstPresent(product, 'product_version', 'productVersion'), '')

const productPhase = (product: JsonObject) => str(firstPresent(product, 'update_phase', 'updatePhase'), '')

function productChannel(product: JsonObject): Channel {
  return {
    version: productTargetVersion(product),
    available: firstPresent(product, 'update_available', 'updateAvailable') === true,
    downloading:
      product.downloading === true || ['downloading', 'verifying', 'expanding'].includes(productPhase(product)),
    ready: product.staged === true,
  }
}

function updateStatusText(
  { product, shellOffer }: UpdateChannels,
  { version, available, downloading, ready }: Channel,
  installerRequired: boolean,
  t: Translator,
): string {
  const of = { version }
  if (installerRequired) return t('settings.update.status.installerRequired')
  if (ready) return version ? t('settings.update.status.readyVersion', of) : t('settings.update.status.downloaded')
  if (downloading) {
    return version ? t('settings.update.status.downloadingVersion', of) : t('settings.update.status.downloading')
  }
  if (available) {
    return version ? t('settings.update.status.availableVersion', of) : t('settings.update.status.available')
  }
  if (product.checked === true || shellOffer.checked === true) return t('settings.update.status.latest')
  return settingsSoftwareStatusLabel(product.status ?? product.download_state, t, 'settings.software.updateUnknown')
}

function shellProgress(status: JsonObject, t: Translator): UpdateProgress {
  // Null means "not known yet" here, which the number 0 would not.
  const percent = status.download_percent === null ? null : percentage(status.download_percent)
  if (percent === null) return { percent, label: t('settings.update.status.downloading') }
  return { percent, label: progressLabel(percent, status.download_bytes_done, status.download_bytes_total, t) }
}

function productProgress(product: JsonObject, t: Translator): UpdateProgress {
  const progress = (product.progress ?? {}) as JsonObject
  const phase = productPhase(product)
  const percent = phase === 'downloading' ? percentage(progress.percent) : null
  if (percent === null) {
    const label = phase === 'expanding' ? 'settings.update.status.expanding' : 'settings.update.status.verifying'
    return { percent, label: t(label) }
  }
  return { percent, label: progressLabel(percent, progress.downloaded_bytes, progress.total_bytes, t) }
}

function percentage(value: unknown): number | null {
  const percent = value === undefined ? Number.NaN : Number(value)
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : null
}

const progressLabel = (percent: number, done: unknown, total: unknown, t: Translator) =>
  t('settings.update.progress', {
    percent: Math.round(percent),
    done: settingsUpdateByteSize(done),
    total: settingsUpdateByteSize(total),
  })

export function settingsUpdateByteSize(value: unknown): string {
  const bytes = Number(value)
  let size = Number.isFinite(bytes) && bytes > 0 ? bytes : 0
  const units = ['B', 'KB', 'MB', 'GB']
  while (size >= 1024 && units.length > 1) {
    size /= 1024
    units.shift()
  }
  const decimals = units.length === 4 || size >= 100 ? 0 : size >= 10 ? 1 : 2
  return `${size.toFixed(decimals)} ${units[0]}`
}
