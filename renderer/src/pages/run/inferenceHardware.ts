/*
 * Turns raw hardware records into the choices for a run, with their labels and what the balance is
 * worth on them. Cloud options are first brought to one shape and then filtered, so the later
 * steps can rely on a prefixed id. Fields may come in snake or camel case, and the small readers
 * at the top settle that. A price of zero counts as no price throughout, which keeps it out of the
 * list and out of the division for the runtime.
 */
import { computeHardwareId, computeHardwareTargetId, isLocalComputeHardware } from '../../shared/computeHardware'
import { creditsText, hourlyPriceText } from '../../shared/credits'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import { runFiniteNumber } from '../../shared/run'
import { text } from './runRecords'

type MaybeHardware = JsonObject | null

type InferenceBudgetStatus = 'unknown' | 'sufficient' | 'insufficient'

export function preferredComputeHardwareId(hardware: readonly JsonObject[], preferred: string): string {
  const ids = hardware.map(computeHardwareTargetId)
  // A preferred id that is gone is replaced by the first id that is not empty.
  return preferred && ids.includes(preferred) ? preferred : (ids.find(Boolean) ?? '')
}

const isCloudAuto = (hardware: JsonObject) => computeHardwareTargetId(hardware) === 'cloud:auto'

/**
 * Null stands for a value that is missing, negative or not a number. Zero is kept, because no idle
 * GPU is something else than an unknown number of them.
 */
function countOf(hardware: JsonObject, ...names: string[]): number | null {
  const count = runFiniteNumber(firstPresent(hardware, ...names))
  return count !== null && count >= 0 ? count : null
}

function inferenceHardwareCreditsPerHour(hardware: JsonObject): number | null {
  const names = ['credits_per_hour', 'creditsPerHour', 'credit_rate_per_hour', 'creditRatePerHour']
  return countOf(hardware, ...names) || null
}

function inferenceHardwareCnyPerHour(hardware: JsonObject): number | null {
  const price = countOf(hardware, 'unit_cost_cny_per_hour', 'unitCostCnyPerHour')
  // The price per hour comes first, then the one in thousandths: 2500 becomes 2.5. Zero in both
  // ends as null.
  return price || (countOf(hardware, 'price_milli_per_hour', 'priceMilliPerHour') ?? 0) / 1000 || null
}

export function inferenceHardwareQuotable(hardware: JsonObject): boolean {
  // These two need no price, so they are let through before the price is looked at.
  if (isLocalComputeHardware(hardware) || isCloudAuto(hardware)) return true
  if (text(hardware, 'price_source', 'priceSource') === 'unavailable') return false
  return inferenceHardwareCreditsPerHour(hardware) !== null || inferenceHardwareCnyPerHour(hardware) !== null
}

function isListed(hardware: JsonObject): boolean {
  if (isCloudAuto(hardware)) return false
  if (isLocalComputeHardware(hardware)) return true
  // Only an explicit false or a count of exactly 0 excludes an option. Where the backend leaves
  // such a field out, the option stays listed.
  return (
    inferenceHardwareQuotable(hardware) &&
    hardware.available !== false &&
    hardware.selectable !== false &&
    countOf(hardware, 'idle_gpu_num', 'idleGpuNum') !== 0 &&
    countOf(hardware, 'total_gpu_num', 'totalGpuNum') !== 0 &&
    computeHardwareTargetId(hardware) !== ''
  )
}

function cloudHardware(option: JsonObject): JsonObject {
  const gpu = text(option, 'gpu_type', 'gpuType', 'gpu_name', 'gpuName', 'name')
  const seed = text(option, 'hardware_id', 'hardwareId', 'id', 'name') || gpu
  // The spread comes first so that the fields below win over the raw ones. 'rtx-5090' becomes
  // 'cloud:rtx-5090'; an id that already has the prefix stays as it is, and an empty one does not
  // become a bare prefix.
  return {
    ...option,
    hardware_id: !seed || seed === 'local' || seed.startsWith('cloud:') ? seed : `cloud:${seed}`,
    hardware_name: text(option, 'pretty_name', 'prettyName', 'display_name', 'displayName') || gpu,
    gpu,
  }
}

/** This computer, then what the cloud has free at a known price. */
export function inferenceHardwareOptions(
  computeHardware: readonly JsonObject[],
  cloudOptions: readonly JsonObject[],
): JsonObject[] {
  return [...computeHardware.filter(isLocalComputeHardware), ...cloudOptions.map(cloudHardware).filter(isListed)]
}

export function runHardwareLabel(hardware: JsonObject, t: Translator): string {
  const name = text(hardware, 'hardware_name', 'hardwareName', 'name', 'label') || computeHardwareId(hardware)
  const idle = firstPresent(hardware, 'idle_gpu_num', 'idleGpuNum')
  const parts = [name || t('common.unknown')]
  // The count is left out when the record has none; one that cannot be read as a number shows as
  // 0.
  if (idle !== undefined) parts.push(t('model.hardware.available', { count: runFiniteNumber(idle) ?? 0 }))
  parts.push(hourlyPriceText(inferenceHardwareCreditsPerHour(hardware), inferenceHardwareCnyPerHour(hardware), t))
  return parts.join(' · ')
}

/** Whether the balance lasts for an hour. */
export function inferenceHardwareBudgetStatus(hardware: MaybeHardware, balance: number | null): InferenceBudgetStatus {
  if (!hardware || isLocalComputeHardware(hardware) || isCloudAuto(hardware) || balance === null) return 'unknown'
  // Comes before the price, so an empty balance is insufficient even where the price is unknown.
  if (balance <= 0) return 'insufficient'
  const price = inferenceHardwareCreditsPerHour(hardware)
  if (price === null) return 'unknown'
  // Compares raw amounts, not the rounded credits on screen: at a price of 290460, a balance of
  // 290460 suffices and 290459 does not, though both show as 424.
  return balance >= price ? 'sufficient' : 'insufficient'
}

interface BudgetSituation {
  balance: number | null
  walletLoading: boolean
}

/** What the balance is good for on this hardware. */
export function inferenceHardwareBudgetHint(
  hardware: MaybeHardware,
  { balance, walletLoading }: BudgetSituation,
  t: Translator,
): string {
  if (!hardware || isLocalComputeHardware(hardware)) return ''
  if (walletLoading) return t('common.loading')
  if (balance === null) return t('model.hardware.balanceUnavailable')
  const shown = creditsText(balance)
  const price = inferenceHardwareCreditsPerHour(hardware)
  // A debt has no runtime, so only the balance is shown, as it is without a price.
  if (price === null || balance < 0) return t('model.hardware.balanceValue', { count: shown })
  return t('run.hardware.balanceRuntime', { balance: shown, runtime: runtimeText((balance / price) * 60, t) })
}

function runtimeText(runtimeMinutes: number, t: Translator): string {
  // Rounded down before it is split, so that no more time is promised than the balance pays for:
  // 280.1 minutes become 4 hours and 40 minutes.
  const total = Math.floor(runtimeMinutes)
  const [hours, minutes] = [Math.floor(total / 60), total % 60]
  const parts: string[] = []
  if (hours > 0) parts.push(`${hours.toLocaleString('en-US')} ${t('common.hours')}`)
  // Zero minutes are left out after full hours, but kept when there are no hours, so the text is
  // never empty.
  if (hours === 0 || minutes > 0) parts.push(t('settings.billing.usageDuration.minutes', { count: minutes }))
  return parts.join(' ')
}
