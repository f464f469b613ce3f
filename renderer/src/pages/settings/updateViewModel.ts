/*
 * Turns what two update channels report into the texts, flags and progress that the settings page
 * shows. One channel is chosen first, the desktop application before the release, and both are
 * reduced to the same small shape, so status and buttons follow one set of rules. Progress is read
 * from the chosen channel's raw fields, because the two report it differently. Nothing is
 * remembered between calls: the same input and translator give the same view.
 */
import type { ProductUpdateStatus } from '../../../../contract/webui'
import { productUpdateFailure } from '../../shared/desktop/productUpdateFailure'
import type { Translator } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { settingsSoftwareStatusLabel } from './settingsViewModel'

/** The two ways to a newer application: a release that it unpacks beside itself, or a whole new desktop application. */
export interface UpdateChannels {
  /**
   * Any field may be missing, so flags are compared with true or false outright instead of being
   * taken as present.
   */
  product: Partial<ProductUpdateStatus>
  /** What the last check offered as a new desktop application. */
  shellOffer: JsonObject
  /**
   * How the download of the desktop application stands: whether it runs, its percentage and bytes,
   * and the version that waits for a restart.
   */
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
  /**
   * Already translated; it holds the percentage and the sizes when percent is a number, else only
   * the name of the step.
   */
  label: string
}

/** While there is a new desktop application, everything speaks of it and the release waits. */
export function isShellUpdateActive({ shellOffer, shellStatus }: UpdateChannels): boolean {
  // The values are untyped JSON, so only a real true counts; a string such as "true" does not.
  return shellOffer.available === true || shellStatus.downloading === true || shellStatus.update_pending === true
}

export function buildUpdateViewModel(channels: UpdateChannels, abilities: UpdateAbilities, t: Translator) {
  const { product, shellOffer, shellStatus } = channels
  const shellActive = isShellUpdateActive(channels)
  const installerRequired = product.installer_required === true
  const current = shellActive ? shellChannel(channels) : productChannel(product)
  const { available, downloading, ready } = current
  // A missing actions record allows the step; only an explicit false forbids it. A release that
  // needs the full installer can be neither downloaded nor applied here, but that does not hold
  // back an active desktop update.
  const canDownload =
    shellActive || (!installerRequired && product.actions?.can_download !== false && abilities.downloadProduct)
  const canApply = shellActive
    ? abilities.applyShell
    : !installerRequired && product.actions?.can_apply !== false && abilities.applyProduct

  // Download needs something available that is neither running nor ready, and apply needs
  // something ready, so the two buttons are never enabled together. With a release both available
  // and staged, only apply is left. The failure shown belongs to the release channel, so it is
  // hidden while the desktop application has precedence.
  return {
    status: updateStatusText(channels, current, installerRequired && !shellActive, t),
    installerRequired,
    progress: downloading ? (shellActive ? shellProgress(shellStatus, t) : productProgress(product, t)) : null,
    downloadUrl: str(shellActive ? shellOffer.url : product.download_url, ''),
    checkDisabled: !abilities.checkProduct || !abilities.applyShell,
    downloadDisabled: !canDownload || !available || ready || downloading,
    applyDisabled: !canApply || !ready || downloading,
    canRollBack: abilities.rollBackProduct && str(product.previous_release, '') !== '',
    error: shellActive ? null : productUpdateFailure(product),
  }
}

/**
 * The common shape of both channels. The flags may overlap, for instance available and ready, so
 * the readers decide which one counts first.
 */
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

/**
 * The presence of the key decides, not its value. After a check that named a version, that one is
 * the target; without it the version waiting for a restart is used, so an empty offer with
 * pending_version "3.0" gives "3.0".
 */
export function shellTargetVersion({ shellOffer, shellStatus }: Omit<UpdateChannels, 'product'>): string {
  return str('version' in shellOffer ? shellOffer.version : shellStatus.pending_version, '')
}

export const productTargetVersion = (product: Partial<ProductUpdateStatus>) => str(product.product_version, '')

const hasFailed = ({ update_phase }: Partial<ProductUpdateStatus>) => update_phase === 'failed'

/**
 * Verifying and expanding count as downloading too, which keeps both buttons disabled until the
 * release is staged.
 */
function productChannel(product: Partial<ProductUpdateStatus>): Channel {
  return {
    version: productTargetVersion(product),
    available: product.update_available === true,
    downloading:
      product.downloading === true || ['downloading', 'verifying', 'expanding'].includes(product.update_phase ?? ''),
    ready: product.staged === true,
  }
}

/**
 * The order of the tests is the order of importance: a staged release that is also reported as
 * available reads as ready, and a failed one that is still available is offered again. Each text
 * has a variant without a version, for when none is known.
 */
function updateStatusText(
  { product }: UpdateChannels,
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
  // Only the channel itself can say that there is nothing newer.
  if (product.checked === true && !hasFailed(product)) return t('settings.update.status.latest')
  // Reached when no update is in sight and the check has not succeeded. A failed phase overrides
  // the reported status, so it reads as an error even if checked is true.
  return settingsSoftwareStatusLabel(
    hasFailed(product) ? 'failed' : product.status,
    t,
    'settings.software.updateUnknown',
  )
}

function shellProgress(status: JsonObject, t: Translator): UpdateProgress {
  // Null means "not known yet" here, which the number 0 would not.
  const percent = status.download_percent === null ? null : percentage(status.download_percent)
  if (percent === null) return { percent, label: t('settings.update.status.downloading') }
  return { percent, label: progressLabel(percent, status.download_bytes_done, status.download_bytes_total, t) }
}

function productProgress(product: Partial<ProductUpdateStatus>, t: Translator): UpdateProgress {
  const progress = product.progress ?? {}
  const phase = product.update_phase
  // The percentage is used only in the downloading phase. In the other phases the bar has no
  // measure and the label names the step; a phase other than expanding or verifying, or none at
  // all, is labelled as downloading.
  const percent = phase === 'downloading' ? percentage(progress.percent) : null
  if (percent === null) {
    const step = phase === 'expanding' || phase === 'verifying' ? phase : 'downloading'
    return { percent, label: t(`settings.update.status.${step}`) }
  }
  return { percent, label: progressLabel(percent, progress.downloaded_bytes, progress.total_bytes, t) }
}

/**
 * Keeps a percentage within 0 and 100, so 104.6 gives 100 and -3 gives 0. What is missing or not a
 * number gives null, but null itself converts to 0, which is why shellProgress tests for it
 * beforehand.
 */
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

/**
 * Divides by 1024 and drops the smallest unit until the size is below 1024 or only GB is left:
 * 1536 becomes 1.5 and then "1.50 KB". Missing, negative or unreadable values count as 0.
 */
export function settingsUpdateByteSize(value: unknown): string {
  const bytes = Number(value)
  let size = Number.isFinite(bytes) && bytes > 0 ? bytes : 0
  const units = ['B', 'KB', 'MB', 'GB']
  while (size >= 1024 && units.length > 1) {
    size /= 1024
    units.shift()
  }
  // Four units left means that nothing was divided, so bytes get no decimals. Otherwise there are
  // two below 10, one below 100 and none from there on.
  const decimals = units.length === 4 || size >= 100 ? 0 : size >= 10 ? 1 : 2
  return `${size.toFixed(decimals)} ${units[0]}`
}
