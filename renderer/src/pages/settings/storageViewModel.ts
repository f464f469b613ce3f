/*
 * Turns the backend's storage records into what the storage section shows, and the policy form
 * into the record to save. Fields are read under both snake case and camel case names where both
 * are known, and doubtful numbers become zero. buildSettingsStorageViewModel joins overview,
 * policy and transaction and decides whether a cleanup may start. For the policy,
 * storagePolicyTexts lays the typed draft over the stored values, and storagePolicyPayload turns
 * the resulting texts back into bytes and a ratio. No state is held between calls.
 */
import type { WebuiRequests } from '../../../../contract/webui'
import type { Part } from '../../shared/hooks/usePart'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject } from '../../shared/records/record'
import { normalizedStatus, str } from '../../shared/records/settingsRecord'

export const GIB = 1024 ** 3

/** The folders that the application keeps apart, and who looks after each. */
const ZONES = {
  config: 'Backend',
  data: 'Backend',
  operations: 'Backend',
  state: 'Backend',
  trash: 'Backend',
  runtimes: 'Desktop',
  components: 'Desktop',
  updates: 'Desktop',
  shell: 'Desktop',
  session: 'Desktop',
  cache: 'Shared',
  logs: 'Shared',
  diagnostics: 'Shared',
  temp: 'Shared',
} as const

type ZoneId = keyof typeof ZONES

/**
 * Looks at own properties only, so that an id such as constructor does not pass as a zone.
 */
const isKnownZone = (id: string): id is ZoneId => Object.hasOwn(ZONES, id)
const PRESERVED_ZONES = ['config', 'data', 'operations', 'state']
export const CLEANED_ZONES = ['cache', 'temp', 'logs', 'diagnostics', 'updates']

/**
 * Any phase not named here, even an empty or unknown one, counts as unfinished and holds back a
 * cleanup.
 */
export const storageTerminalPhases: ReadonlySet<string> = new Set(['completed', 'rolled_back', 'cancelled'])

/** How far a transaction has come. */
export const storagePhasePercent: Readonly<Record<string, number>> = {
  scanning: 8,
  copying: 45,
  verifying: 75,
  switching: 90,
  cleanup_pending: 95,
  failed: 100,
  completed: 100,
  rolled_back: 100,
}

/**
 * Negative, infinite and non-numeric values become 0, so sums and comparisons built on it never
 * meet NaN.
 */
export function storageBytes(value: unknown): number {
  const bytes = Number(value)
  return Number.isFinite(bytes) ? Math.max(0, bytes) : 0
}

export function storageBytesText(value: unknown): string {
  let size = storageBytes(value)
  const units = ['B', 'KiB', 'MiB', 'GiB', 'TiB']
  while (size >= 1024 && units.length > 1) {
    size /= 1024
    units.shift()
  }
  // Plain bytes and sizes from 10 upwards have no decimal: 1024 gives 1.0 KiB and 10240 gives 10
  // KiB. The unit is chosen before rounding, so 1023.999 KiB reads 1024 KiB.
  return `${size.toFixed(size >= 10 || units.length === 5 ? 0 : 1)} ${units[0]}`
}

export function storageEntries(value: unknown): [string, JsonObject][] {
  return Object.entries(asRecord(value)).map(([key, entry]) => [key, asRecord(entry)])
}

/**
 * Anything but an array counts as empty, so a damaged record shows no entries.
 */
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** An unknown zone shows its own name, which says more than nothing. */
export function storageZoneLabel(id: string, t: Translator): string {
  return isKnownZone(id) ? t(`settings.storage.zone.${id}`) : id
}

const phaseOf = (transaction: JsonObject) => normalizedStatus(firstPresent(transaction, 'phase', 'status'))
const transactionIdOf = (transaction: JsonObject) =>
  str(firstPresent(transaction, 'transaction_id', 'transactionId'), '')

/** Whether something is still at work, so that the screen should look again. */
export function storageActivityActive(scan: JsonObject, transaction: JsonObject, lastExport: JsonObject): boolean {
  // An empty status means that nothing was started. A failed one waits for the operator, so
  // looking again would bring no news.
  const isUnderWay = (status: string) => status !== '' && status !== 'failed' && !storageTerminalPhases.has(status)
  const phase = phaseOf(transaction)
  // Paused is excluded for the transaction alone, as it stays that way until somebody resumes it
  // or rolls it back.
  return (
    isUnderWay(normalizedStatus(scan.status)) ||
    (isUnderWay(phase) && phase !== 'paused') ||
    isUnderWay(normalizedStatus(lastExport.status))
  )
}

export function storagePlanSummary(plan: JsonObject, t: Translator) {
  const candidates = list(plan.candidates).map(asRecord)
  const zoneOf = (candidate: JsonObject) => str(candidate.zone, 'other')
  // The plan's own total wins, even when it is 0. Otherwise the sizes of all candidates are added,
  // not just those of the ten listed.
  const total =
    firstPresent(plan, 'required_bytes', 'requiredBytes') ??
    candidates.reduce((sum, { size }) => sum + storageBytes(size), 0)
  // A Set keeps the order of first appearance, which becomes the order of the breakdown.
  const zones = [...new Set(candidates.map(zoneOf))]
  // The item count falls through on zero: first the candidates, then the files, then the plan's
  // own number. Twelve candidates give ten items and a remainder of 2.
  return {
    totalBytes: storageBytesText(total),
    itemCount:
      candidates.length || list(plan.files).length || storageBytes(firstPresent(plan, 'file_count', 'fileCount')),
    breakdown: zones.map((id) => {
      const members = candidates.filter((candidate) => zoneOf(candidate) === id)
      const size = members.reduce((sum, member) => sum + storageBytes(member.size), 0)
      return { id, label: storageZoneLabel(id, t), size: storageBytesText(size), count: members.length }
    }),
    items: candidates.slice(0, 10).map((candidate, index) => {
      const zone = storageZoneLabel(zoneOf(candidate), t)
      const relativePath = firstPresent(candidate, 'relative_path', 'relativePath')
      // The id prefers the full path and the label the relative one. With neither, zone and index
      // keep the id distinct within the list.
      return {
        id: str(candidate.path ?? relativePath, `${zoneOf(candidate)}-${index}`),
        label: str(relativePath ?? candidate.path, zone),
        detail: `${zone} · ${storageBytesText(candidate.size)}`,
      }
    }),
    remainingItemCount: Math.max(0, candidates.length - 10),
  }
}

export type StoragePlanSummary = ReturnType<typeof storagePlanSummary>

/**
 * The normal values are in the unit of the form, percent or GiB, not in the bytes and ratio of the
 * stored policy.
 */
export const POLICY_FIELDS = {
  reservePercent: { label: 'settings.storage.policy.reservePercent', normal: 5 },
  minimumReserveGiB: { label: 'settings.storage.policy.minimumReserve', normal: 5 },
  cacheGiB: { label: 'settings.storage.policy.cache', normal: 20 },
  logsGiB: { label: 'settings.storage.policy.logs', normal: 0.5 },
  diagnosticsGiB: { label: 'settings.storage.policy.diagnostics', normal: 1 },
  tempGiB: { label: 'settings.storage.policy.temp', normal: 10 },
} as const

export type PolicyField = keyof typeof POLICY_FIELDS
export const policyFields = Object.keys(POLICY_FIELDS) as PolicyField[]
/** Only what was typed. Everything else follows the stored policy. */
export type PolicyDraft = Partial<Record<PolicyField, string>>

/**
 * A typed text wins even when it is empty, because only a missing draft entry falls back to the
 * stored value and then to the normal one.
 */
export function storagePolicyTexts(policy: JsonObject, draft: PolicyDraft): Record<PolicyField, string> {
  const warnings = asRecord(firstPresent(policy, 'zone_warning_bytes', 'zoneWarningBytes'))
  // A policy without any keys counts as not read yet, and its fields then show their normal
  // values.
  const isRead = Object.keys(policy).length > 0
  const reserve = storageBytes(firstPresent(policy, 'minimum_reserve_bytes', 'minimumReserveBytes'))
  // A stored reserve of 0 is kept and shown as 0, whereas a zone warning of 0 or none becomes null
  // and so shows the normal value. The ratio is shown in whole percent: 0.1 gives 10.
  const stored: Record<PolicyField, number | null> = {
    reservePercent: isRead
      ? Math.round(storageBytes(firstPresent(policy, 'reserve_ratio', 'reserveRatio')) * 100)
      : null,
    minimumReserveGiB: isRead ? reserve / GIB : null,
    cacheGiB: storageBytes(warnings.cache) / GIB || null,
    logsGiB: storageBytes(warnings.logs) / GIB || null,
    diagnosticsGiB: storageBytes(warnings.diagnostics) / GIB || null,
    tempGiB: storageBytes(warnings.temp) / GIB || null,
  }
  const texts = policyFields.map((field) => [
    field,
    draft[field] ?? String(stored[field] ?? POLICY_FIELDS[field].normal),
  ])
  return Object.fromEntries(texts) as Record<PolicyField, string>
}

/** A field that was left empty stands for its normal value. */
export function storagePolicyPayload(texts: Record<PolicyField, string>) {
  // The blank check has to come first, since Number of an empty text is 0 and would be saved as a
  // real zero. A negative or unreadable text does become 0.
  const number = (field: PolicyField) =>
    texts[field].trim() === '' ? POLICY_FIELDS[field].normal : storageBytes(texts[field])
  // Fractions of a GiB are allowed in the form but saved as whole bytes: 0.5 gives 536870912.
  const bytes = (field: PolicyField) => Math.round(number(field) * GIB)
  return {
    reserve_ratio: number('reservePercent') / 100,
    minimum_reserve_bytes: bytes('minimumReserveGiB'),
    zone_warning_bytes: {
      cache: bytes('cacheGiB'),
      logs: bytes('logsGiB'),
      diagnostics: bytes('diagnosticsGiB'),
      temp: bytes('tempGiB'),
    },
  }
}

export type StorageParts = Readonly<Record<'overview' | 'policy' | 'transaction', Part<JsonObject>>>

interface SettingsStorageInput {
  parts: StorageParts
  plan: JsonObject | null
  exports: readonly JsonObject[]
  translate: Translator
}

/** Everything that the storage section shows of the backend's records. */
export function buildSettingsStorageViewModel({ parts, plan, exports, translate: t }: SettingsStorageInput) {
  const overview = parts.overview.value
  const leases = list(overview.leases).map(asRecord)
  const transaction = buildStorageTransactionView(parts.transaction.value, t)
  // The policy is left out, so a cleanup does not wait for it or stop at its warning.
  const needed = [parts.overview, parts.transaction]
  // The reason against a cleanup is the first that applies: a warning of a needed part, loading,
  // an unfinished transaction, an exclusive lease. An empty text means that it may start. A
  // migration plan is not summarised here.
  return {
    scan: {
      status: t(overview.partial === true ? 'settings.storage.scan.partial' : 'settings.storage.scan.complete'),
      warning:
        overview.partial === true ? t('settings.storage.scan.warning', { count: list(overview.errors).length }) : '',
    },
    volumes: buildStorageCapacityView(overview, parts.policy, t),
    zones: storageEntries(overview.zones).map(([id, zone]) => {
      // A lease of any mode marks its zones as in use, while only an exclusive one also blocks the
      // cleanup.
      const inUse = leases.some((lease) => list(lease.zones).includes(id))
      const preserved = PRESERVED_ZONES.includes(id)
      // A zone outside the known list is attributed to the backend. Its quota warning depends on
      // whether the overview has an entry for the id, not on what the entry says.
      return {
        id,
        label: storageZoneLabel(id, t),
        owner: isKnownZone(id) ? ZONES[id] : 'Backend',
        size: storageBytesText(firstPresent(zone, 'logical_bytes', 'logicalBytes')),
        files: t('settings.storage.zone.files', {
          count: storageBytes(firstPresent(zone, 'file_count', 'fileCount')),
        }),
        policy: t(preserved ? 'settings.storage.policy.preserve' : 'settings.storage.policy.managed'),
        state: t(inUse ? 'settings.storage.zone.inUse' : 'settings.storage.zone.ready'),
        root: str(zone.root, ''),
        warning: asRecord(overview.warnings)[id] == null ? '' : t('settings.storage.zone.overQuota'),
      }
    }),
    cleanupDisabledReason:
      needed.map(({ warning }) => warning).find(Boolean) ||
      (needed.some(({ loading }) => loading) && t('common.loading')) ||
      (transaction?.needsAttention && t('settings.storage.disabled.transaction')) ||
      (leases.some(({ mode }) => mode === 'exclusive') && t('settings.storage.disabled.lease')) ||
      '',
    plan: plan && plan.kind !== 'migration' ? storagePlanSummary(plan, t) : null,
    transaction,
    exports: exports.flatMap((item) => {
      const id = str(firstPresent(item, 'export_id', 'exportId'), '')
      const title = str(item.kind, t('settings.storage.exports.title'))
      const detail = `${storageBytesText(item.size)} · ${str(item.sha256, '').slice(0, 12)}`
      // An export without an id is dropped, since flatMap adds nothing for an empty array.
      return id ? [{ id, title, detail }] : []
    }),
  }
}

export type SettingsStorageViewModel = ReturnType<typeof buildSettingsStorageViewModel>
export type StorageTransactionView = NonNullable<SettingsStorageViewModel['transaction']>
export type StorageZoneView = SettingsStorageViewModel['zones'][number]

function buildStorageCapacityView(
  overview: JsonObject,
  { value: policy, known }: StorageParts['policy'],
  t: Translator,
) {
  const ratio = storageBytes(firstPresent(policy, 'reserve_ratio', 'reserveRatio'))
  // Without a minimum in the policy 1 GiB is assumed; a stored 0 is kept.
  const minimum = storageBytes(firstPresent(policy, 'minimum_reserve_bytes', 'minimumReserveBytes') ?? GIB)
  return storageEntries(overview.volumes).map(([id, volume]) => {
    const capacity = storageBytes(firstPresent(volume, 'capacity_bytes', 'capacityBytes'))
    const free = storageBytes(firstPresent(volume, 'free_bytes', 'freeBytes'))
    // The larger of the two limits counts: with a minimum of 1 GiB and a ratio of 0.05, a disk of
    // 100 GiB has a reserve of 5 GiB.
    const reserve = Math.max(minimum, capacity * ratio)
    // A zone belongs to a volume when its root begins with the volume's id, ignoring case. The id
    // must therefore be a path prefix, such as a slash or a drive.
    const managed = storageEntries(overview.zones)
      .filter(([, zone]) => str(zone.root, '').toLowerCase().startsWith(id.toLowerCase()))
      .reduce((sum, [, zone]) => sum + storageBytes(firstPresent(zone, 'logical_bytes', 'logicalBytes')), 0)
    // Reserve and warning need a known policy, because the assumed minimum would otherwise pass
    // for a real setting. A capacity of 0 gives 0 percent instead of a division by zero.
    return {
      id,
      capacity: storageBytesText(capacity),
      free: t('settings.storage.volume.free', { value: storageBytesText(free) }),
      reserve: known ? storageBytesText(reserve) : t('common.unknown'),
      managed: storageBytesText(managed),
      percentUsed: capacity === 0 ? 0 : Math.min(100, Math.max(0, ((capacity - free) / capacity) * 100)),
      warning: known && free < reserve ? t('settings.storage.volume.low') : '',
    }
  })
}

function buildStorageTransactionView(transaction: JsonObject, t: Translator) {
  const id = transactionIdOf(transaction)
  // A transaction without an id counts as none, so it neither shows nor blocks a cleanup.
  if (!id) return null
  const phase = phaseOf(transaction)
  // The content of a cleanup still lies in the application's trash.
  const canRestore = phase === 'completed' && str(transaction.switch_receipt_path, '').includes('cleanup-receipts')
  // A phase without an entry in storagePhasePercent, such as paused, shows 0 percent. Rollback is
  // open while paused, failed or switching, and after completion only if the receipt path names a
  // cleanup.
  return {
    id,
    phase: phase || t('common.unavailable'),
    detail: str(transaction.error, t('settings.storage.transaction.detail')),
    failed: phase === 'failed',
    percent: storagePhasePercent[phase] ?? 0,
    bytes: storageBytesText(firstPresent(transaction, 'copied_bytes', 'copiedBytes')),
    files: t('settings.storage.transaction.files', { count: storageBytes(transaction.cursor) }),
    canPause: ['scanning', 'copying', 'verifying'].includes(phase),
    canResume: ['failed', 'paused'].includes(phase),
    canRollback: ['paused', 'failed', 'switching'].includes(phase) || canRestore,
    canRestore,
    needsAttention: !storageTerminalPhases.has(phase),
  }
}

export type CleanupLevel = 'quick' | 'recommended'

export type StorageCommand = 'pause' | 'resume' | 'rollback'

/**
 * Taken from the contract's request, so that a change there shows up as a type error here.
 */
export type StorageItem = Parameters<WebuiRequests['showStorageItem']>[0]
