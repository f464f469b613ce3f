/*
 * Turns usage records and credit grants into texts for the billing page. Each record becomes one
 * row, whose cells are read by small helpers that try several spellings of a field and fall back
 * to an unknown text. The aggregated flag only widens where duration and deduction may be read
 * from; exact fields still win. Apart from the rows, the expiry hint picks the grant that runs out
 * soonest and caps its amount at the balance.
 */
import { creditsText, nonNegativeNumber } from '../../../shared/credits'
import type { TranslationKey, Translator } from '../../../shared/i18n'
import { firstPresent, type JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { formatCredits, formatSignedCredits } from './billingAmounts'
import { lowerText } from './billingOrder'

/**
 * The order is the precedence, so a GPU or hardware name wins over a model name when a record has
 * both.
 */
const GPU_KEYS = [
  ...['gpu_name', 'gpuName', 'gpu_type', 'gpuType', 'gpu', 'hardware_name', 'hardwareName', 'hardware_id'],
  ...['hardwareId', 'model', 'gpu_model', 'gpuModel', 'model_name', 'modelName'],
]
/**
 * Shared by the date and the deduction: a record that carries one of these, or a consumption key
 * below, counts as settled.
 */
const CHARGE_KEYS = ['actual_credits', 'actualCredits']
const CONSUMPTION_KEYS = ['consumed_credits', 'consumedCredits']

const SERVICE_LABELS = new Map<string, TranslationKey>([
  ['training', 'settings.billing.usageService.training'],
  ['inference', 'settings.billing.usageService.inference'],
])

/** `aggregated` records are sums over a time, with names of their own for what they sum up. */
export function buildBillingUsageDetailRows(
  records: JsonObject[],
  t: Translator,
  formatDateTime: (value: unknown) => string,
  { aggregated = false } = {},
) {
  // The row's index serves as key only when the record has neither an id nor a creation time.
  return records.map((record, index) => ({
    key: str(firstPresent(record, 'usage_id', 'usageId', 'id', 'createdAt', 'created_at'), `usage-row-${index}`),
    service: serviceLabel(record, t),
    gpu: str(firstPresent(record, ...GPU_KEYS), t('common.unknown')),
    date: formatDateTime(usageTime(record)),
    rate: hourlyRate(record, t),
    source: creditSource(record, t),
    duration: billedMinutes(record, aggregated, t),
    deduction: deduction(record, aggregated, t),
  }))
}

function serviceLabel(record: JsonObject, t: Translator): string {
  const service = str(firstPresent(record, 'service', 'service_name', 'serviceName', 'usage_type', 'usageType'), '')
  // The lookup ignores case, while a service missing from the map is shown as the record spells
  // it.
  const label: string | undefined = SERVICE_LABELS.get(service.toLowerCase())
  if (label) return t(label)
  return service || str(firstPresent(record, 'display_title', 'displayTitle', 'name'), t('common.unknown'))
}

/** When the work was settled; when it began, as long as it is not. */
function usageTime(record: JsonObject): unknown {
  const settled =
    firstPresent(record, ...CHARGE_KEYS, ...CONSUMPTION_KEYS) !== undefined ||
    lowerText(record, 'settlement_status', 'settlementStatus') === 'accepted' ||
    lowerText(record, 'state') === 'settled'
  // False when unsettled and empty when no finishing time is given; in both cases the next line
  // falls back to the time of creation or start.
  const finished = settled && firstPresent(record, 'finished_at', 'finishedAt', 'updated_at', 'updatedAt')
  return finished || firstPresent(record, 'created_at', 'createdAt', 'started_at', 'startedAt')
}

function hourlyRate(record: JsonObject, t: Translator): string {
  const rate = nonNegativeNumber(firstPresent(record, 'credits_per_hour', 'creditsPerHour'))
  // The test is for null, so a rate of zero is still shown as a rate.
  return rate === null ? t('common.unknown') : t('settings.unit.creditsPerHour', { count: creditsText(rate) })
}

function creditSource(record: JsonObject, t: Translator): string {
  const type = lowerText(record, 'account_type', 'accountType')
  const label = str(firstPresent(record, 'account_label', 'accountLabel'), '')
  // Either the type or the label is enough to mark a personal account. Any type not recognised
  // here or on the next line is shown raw, ahead of the label.
  if (type === 'personal' || label.toLowerCase() === 'personal') return t('settings.billing.usageSource.personal')
  if (type === 'included' || type === 'quota') return t('settings.billing.usageSource.included')
  return type || label || t('common.unknown')
}

function billedMinutes(record: JsonObject, aggregated: boolean, t: Translator): string {
  // An actual duration of 0 is kept, since only null moves on to the sums. Rounding up turns 61
  // seconds into 2 minutes and leaves 120 seconds at 2.
  const seconds =
    nonNegativeNumber(firstPresent(record, 'actual_duration_seconds', 'actualDurationSeconds')) ??
    (aggregated ? aggregatedSeconds(record) : null)
  if (seconds === null) return t('common.unknown')
  // A minute that has begun is paid for.
  return t('settings.billing.usageDuration.minutes', { count: Math.ceil(seconds / 60).toLocaleString('en-US') })
}

function aggregatedSeconds(record: JsonObject): number | null {
  const hours = nonNegativeNumber(record.hours)
  // Seconds win over hours, which are converted so that the caller has one unit: 1.5 hours become
  // 5400 seconds, shown as 90 minutes.
  return (
    nonNegativeNumber(firstPresent(record, 'duration_seconds', 'durationSeconds')) ??
    (hours === null ? null : hours * 3600)
  )
}

function deduction(record: JsonObject, aggregated: boolean, t: Translator): string {
  const arrears = nonNegativeNumber(firstPresent(record, 'arrears_credits', 'arrearsCredits')) ?? 0
  // With arrears, what was charged is less than what was used.
  const used = arrears > 0 ? nonNegativeNumber(firstPresent(record, ...CONSUMPTION_KEYS)) : null
  // With arrears of 3, a consumption of 10 and a charge of 7, the row shows 10 and names the 3 in
  // brackets. Without arrears, or when the consumption cannot be read, the charge is used, and the
  // summed fields are tried only for aggregated records.
  const charge =
    used ??
    firstPresent(record, ...CHARGE_KEYS) ??
    (aggregated ? firstPresent(record, 'credits', 'credits_used', 'creditsUsed', ...CONSUMPTION_KEYS) : undefined)
  const text = formatSignedCredits(charge, '-', t)
  return arrears > 0 ? `${text} (${t('settings.billing.arrears', { count: creditsText(arrears) })})` : text
}

/** Which credits the operator loses first, and when; empty when there is nothing to lose. */
export function creditsExpiryHint(balance: number | null, grants: JsonObject[], nowMs: number, t: Translator) {
  const grant = nearestExpiringGrant(grants, nowMs)
  if (balance === null || balance <= 0 || !grant) return ''
  // The hint never promises more than is left: of a grant of 500 with a balance of 120, it names
  // 120.
  return t('settings.billing.creditsExpiryHint', {
    count: formatCredits(Math.min(grant.amount, balance), t),
    date: formatExpiryDate(grant.expiresAt),
  })
}

function nearestExpiringGrant(grants: JsonObject[], nowMs: number) {
  // The filter also removes dates that cannot be parsed, because NaN is not greater than any time,
  // so the sort compares real numbers only. The map makes a new array, which keeps the caller's
  // grants in their order.
  const [nearest] = grants
    .map((grant) => ({
      active: lowerText(grant, 'status') === 'active',
      amount: nonNegativeNumber(grant.amount) ?? 0,
      expiresAt: str(firstPresent(grant, 'expiresAt', 'expires_at'), ''),
    }))
    .filter(({ active, amount, expiresAt }) => active && amount > 0 && Date.parse(expiresAt) > nowMs)
    .sort((one, other) => Date.parse(one.expiresAt) - Date.parse(other.expiresAt))
  return nearest ? { amount: nearest.amount, expiresAt: nearest.expiresAt } : null
}

/** The day as it is called where the operator is. */
function formatExpiryDate(expiresAt: string): string {
  const time = new Date(expiresAt)
  if (Number.isNaN(time.getTime())) return expiresAt
  // Months count from zero in Date, hence the added one. The year is padded to four digits and the
  // rest to two, as in 2025-03-07.
  const parts = [time.getFullYear(), time.getMonth() + 1, time.getDate()]
  return parts.map((part, index) => String(part).padStart(index ? 2 : 4, '0')).join('-')
}
