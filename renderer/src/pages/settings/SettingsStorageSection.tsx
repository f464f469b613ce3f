/*
 * Draws the storage page of the settings from a ready view model. It keeps no React state of its
 * own: what the operator types, picks or confirms goes up through callbacks and comes back as
 * props. The cleanup card, the advanced part and the exports receive the whole props object and so
 * share one `busy` flag. A cleanup takes three steps here: a preview puts a plan into the view
 * model, the plan's button asks for `confirming`, and the dialog then calls `onExecutePlan`.
 * Blocks that depend on a read are wrapped in NeedsPart, which gets the state of that read from
 * `parts`.
 */
import { FolderOpen } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { ErrorNotice, Notice, ProductField } from '../../shared/kit/layout'
import { NeedsPart } from '../../shared/kit/NeedsPart'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { SettingsRow } from './SettingsRow'
import type { CleanupLevel, StorageCommand, StorageItem } from './storageViewModel'
import {
  CLEANED_ZONES,
  POLICY_FIELDS,
  type PolicyField,
  policyFields,
  type SettingsStorageViewModel,
  type StorageParts,
  type StoragePlanSummary,
  type StorageTransactionView,
  type StorageZoneView,
} from './storageViewModel'

interface SettingsStorageSectionProps {
  viewModel: SettingsStorageViewModel
  /**
   * How the reads of overview, policy and transaction stand. The view model carries the texts to
   * show; this goes to NeedsPart around the blocks that need such a read.
   */
  parts: StorageParts
  /**
   * While true, the buttons that start work and the policy fields are disabled. Showing a folder
   * and choosing the cleanup level stay possible, as neither is tied to this flag.
   */
  busy: boolean
  level: CleanupLevel
  /**
   * Raw text of the inputs, not numbers, so that a half-typed or emptied field can be held exactly
   * as it stands.
   */
  policyTexts: Record<PolicyField, string>
  /**
   * The operator has asked for the confirmation. This alone opens nothing: the dialog also needs a
   * plan.
   */
  confirming: boolean
  onRescan: () => void
  onPolicyChange: (field: PolicyField, text: string) => void
  onSavePolicy: () => void
  onLevelChange: (level: CleanupLevel) => void
  onPreviewCleanup: () => void
  onConfirmingChange: (confirming: boolean) => void
  onExecutePlan: () => void
  /**
   * Restoring a finished cleanup and rolling back a transaction send the same 'rollback' command.
   * `restores` tells the two apart, so that the messages can differ.
   */
  onCommand: (transactionId: string, command: StorageCommand, restores?: boolean) => void
  onExport: (kind: 'storage_report' | 'support_bundle') => void
  /**
   * Gets a kind and an id, never a path. The kinds sent from here are 'receipt', 'zone' and
   * 'export'.
   */
  onReveal: (item: StorageItem) => void
}

/**
 * Puts the cards in order and decides which of them exist. The restore card stands outside the
 * transaction's NeedsPart, so it depends on `canRestore` alone. Its rollback passes `true` as the
 * third argument, while the buttons of TransactionCard leave that argument out.
 */
export function SettingsStorageSection(props: SettingsStorageSectionProps) {
  const { viewModel, parts, busy, confirming, onConfirmingChange, onExecutePlan, onCommand, onReveal } = props
  const t = useT()
  // Both can be absent, and the blocks below check for it. With `confirming` true and no plan
  // there is no dialog, so clearing the plan also takes the dialog away.
  const { plan, transaction } = viewModel
  // Picks a part that is known and missing at once and shows its warning above the cards. `find`
  // stops at the first match: if overview and policy are both in that state, one warning appears,
  // not two.
  const outdated = Object.values(parts).find(({ known, missing }) => known && missing)
  return (
    <div className="settings-storage">
      <header className="settings-heading">
        <h2>{t('settings.storage.title')}</h2>
        <p>{t('settings.storage.description')}</p>
      </header>
      <ErrorNotice error={outdated?.warning ?? ''} />
      <NeedsPart title={t('settings.storage.title')} part={parts.overview}>
        <CapacitySummary viewModel={viewModel} />
      </NeedsPart>
      <CleanupCard {...props} />
      <NeedsPart title={t('settings.storage.transaction.title')} part={parts.transaction}>
        {transaction && <TransactionCard transaction={transaction} busy={busy} onCommand={onCommand} />}
      </NeedsPart>
      {transaction?.canRestore && (
        <PanelCard className="settings-card">
          <SettingsRow title={t('settings.storage.restore.title')} description={t('settings.storage.restore.detail')}>
            <Button variant="secondary" compact onClick={() => onReveal({ kind: 'receipt', id: transaction.id })}>
              {t('settings.storage.show')}
            </Button>
            <Button
              variant="secondary"
              compact
              disabled={busy}
              onClick={() => onCommand(transaction.id, 'rollback', true)}
            >
              {t('settings.storage.restore.action')}
            </Button>
          </SettingsRow>
        </PanelCard>
      )}
      <AdvancedStorage {...props} />
      {confirming && plan && (
        <ConfirmDialog
          title={t('settings.storage.confirm.title')}
          confirmLabel={t('settings.storage.confirm.action')}
          confirmTone="danger"
          busy={busy}
          onClose={() => onConfirmingChange(false)}
          onConfirm={onExecutePlan}
        >
          <Notice tone="warning">{t('settings.storage.confirm.warning')}</Notice>
          <PlanDetails plan={plan} />
        </ConfirmDialog>
      )}
    </div>
  )
}

/**
 * Three tiles: the first volume, the data zone, and the zones that a cleanup empties. It must also
 * draw when nothing was found, so the figures have a fallback. Without a volume the first tile
 * shows the page title, the empty text, a bar at 0 and the scan status in place of "managed /
 * capacity".
 */
function CapacitySummary({ viewModel: { volumes, zones, scan } }: Pick<SettingsStorageSectionProps, 'viewModel'>) {
  const t = useT()
  // One volume gets a tile; the full list is in AdvancedStorage. For an empty list this is
  // undefined, hence the `?.` and `??` below.
  const volume = volumes[0]
  const data = zones.find(({ id }) => id === 'data')
  // Keeps the order of `zones`, and the tile joins the sizes with a plus. Sizes "2 KB" and "5 MB"
  // become "2 KB + 5 MB", where the space inside a size is a non-breaking one: a narrow tile may
  // wrap at the plus but not between number and unit. `replace` with a string changes the first
  // space only, which is enough for a number and its unit. With no such zone the join is empty and
  // the empty text appears.
  const cleaned = zones.filter(({ id }) => CLEANED_ZONES.includes(id))
  return (
    <div className="settings-tiles">
      <PanelCard as="div">
        <small className="settings-path">{volume?.id ?? t('settings.storage.title')}</small>
        <strong>{volume?.free ?? t('common.empty')}</strong>
        <ProgressBar label={volume?.id ?? t('settings.storage.title')} percent={volume?.percentUsed ?? 0} />
        <small>{volume ? `${volume.managed} / ${volume.capacity}` : scan.status}</small>
        {volume?.warning && <Notice tone="warning">{volume.warning}</Notice>}
      </PanelCard>
      <PanelCard as="div">
        <small>{data?.label ?? t('settings.storage.migration.title')}</small>
        <strong>{data?.size ?? t('common.empty')}</strong>
      </PanelCard>
      <PanelCard as="div">
        <small>{t('settings.storage.cleanup.title')}</small>
        <strong>{cleaned.map(({ size }) => size.replace(' ', '\u00a0')).join(' + ') || t('common.empty')}</strong>
      </PanelCard>
    </div>
  )
}

/**
 * Tells what a cleanup takes, makes the preview, and shows the plan once there is one. With a plan
 * the preview button turns secondary, which leaves the primary look to the button that goes on.
 * That button deletes nothing: it sets `confirming`, and the dialog in SettingsStorageSection does
 * the rest.
 */
function CleanupCard(props: SettingsStorageSectionProps) {
  const { viewModel, busy, onPreviewCleanup, onConfirmingChange } = props
  // A reason, when there is one, blocks the preview. It is shown as a tooltip and again as plain
  // text, because a disabled button cannot take the keyboard focus that would bring up the
  // tooltip.
  const { zones, plan, cleanupDisabledReason } = viewModel
  const t = useT()
  // The data zone gets a line of its own with its policy instead of joining the two lists of
  // cleaned zones. Without it the line is left out.
  const data = zones.find(({ id }) => id === 'data')
  // The order follows `zones`, not `ids`, and an id without a zone is skipped. If the zones run
  // temp, cache, then `labels(['cache', 'temp'])` names temp first.
  const labels = (ids: readonly string[]) =>
    zones
      .filter(({ id }) => ids.includes(id))
      .map(({ label }) => label)
      .join('、')
  return (
    <PanelCard className="settings-card">
      <CardHeader title={t('settings.storage.cleanup.title')} />
      <p>{t('settings.storage.cleanup.description')}</p>
      {zones.length > 0 && (
        <ul>
          <li>{labels(['cache', 'temp'])}</li>
          <li>{labels(['logs', 'diagnostics', 'updates'])}</li>
          {data && (
            <li>
              {data.label}: {data.policy}
            </li>
          )}
        </ul>
      )}
      <div className="button-row">
        <Button
          variant={plan ? 'secondary' : 'primary'}
          disabled={busy || cleanupDisabledReason !== ''}
          title={cleanupDisabledReason || undefined}
          onClick={onPreviewCleanup}
        >
          {t('settings.storage.cleanup.preview')}
        </Button>
      </div>
      {cleanupDisabledReason && <p>{cleanupDisabledReason}</p>}
      {plan && (
        <>
          <PlanDetails plan={plan} />
          <div className="button-row">
            <Button variant="primary" disabled={busy} onClick={() => onConfirmingChange(true)}>
              {t('settings.storage.plan.execute')}
            </Button>
          </div>
        </>
      )}
    </PanelCard>
  )
}

/**
 * Used by the cleanup card and again inside the confirmation dialog, so the operator confirms the
 * same figures that the preview showed. Breakdown and item list are left out when they are empty,
 * while the total line is always there.
 */
function PlanDetails({ plan }: { plan: StoragePlanSummary }) {
  const t = useT()
  // Counts the whole plan, not the rows listed below. When items are left out of the list, a last
  // line gives their number: a `remainingItemCount` of 15 reads "+ 15".
  const count = t('settings.storage.zone.files', { count: plan.itemCount })
  return (
    <div className="settings-plan">
      <p>
        <strong>{t('settings.storage.cleanup.planReady')}</strong> {plan.totalBytes} · {count}
      </p>
      {plan.breakdown.length > 0 && (
        <dl className="settings-facts">
          {plan.breakdown.map((zone) => (
            <div key={zone.id}>
              <dt>{zone.label}</dt>
              <dd>
                {zone.size} · {zone.count}
              </dd>
            </div>
          ))}
        </dl>
      )}
      {plan.items.length > 0 && (
        <details open>
          <summary>{count}</summary>
          <ul className="settings-items">
            {plan.items.map((item) => (
              <li key={item.id}>
                <span className="settings-path" title={item.label}>
                  {item.label}
                </span>
                <small>{item.detail}</small>
              </li>
            ))}
          </ul>
          {plan.remainingItemCount > 0 && <p>+ {plan.remainingItemCount}</p>}
        </details>
      )}
    </div>
  )
}

interface TransactionCardProps {
  transaction: StorageTransactionView
  busy: boolean
  /**
   * The parent's function has an optional third parameter and still fits this type. Commands from
   * this card therefore never count as a restore.
   */
  onCommand: (transactionId: string, command: StorageCommand) => void
}

/**
 * Shows one transaction with its progress and the commands for it. The three buttons stay in place
 * whatever the phase; a command that is not possible now is disabled rather than removed, so the
 * row does not shift while the phase changes.
 */
function TransactionCard({ transaction, busy, onCommand }: TransactionCardProps) {
  const t = useT()
  // `failed` goes before `needsAttention`: a transaction with both set gets the tone 'bad', not
  // 'warn'. It also moves the detail from a plain paragraph into an ErrorNotice.
  const { id, phase, detail, failed, percent, bytes, files } = transaction
  // `as const` keeps the names as the literals 'pause', 'resume' and 'rollback'. Without it they
  // would widen to string, and `onCommand` would not accept them.
  const commands = [
    { name: 'pause', label: t('settings.storage.transaction.pause'), possible: transaction.canPause },
    { name: 'resume', label: t('settings.storage.transaction.resume'), possible: transaction.canResume },
    { name: 'rollback', label: t('settings.storage.transaction.rollback'), possible: transaction.canRollback },
  ] as const
  return (
    <PanelCard className="settings-card">
      <CardHeader title={t('settings.storage.transaction.title')}>
        <span className="status-badge" data-tone={failed ? 'bad' : transaction.needsAttention ? 'warn' : 'good'}>
          {phase}
        </span>
      </CardHeader>
      {failed ? <ErrorNotice error={detail} /> : <p>{detail}</p>}
      <ProgressBar label={t('settings.storage.transaction.progress')} percent={percent} />
      <p role="status">{[t('settings.storage.transaction.progress'), bytes, files].join(' · ')}</p>
      <div className="button-row">
        {commands.map(({ name, label, possible }) => (
          <Button key={name} variant="secondary" disabled={busy || !possible} onClick={() => onCommand(id, name)}>
            {label}
          </Button>
        ))}
      </div>
    </PanelCard>
  )
}

/** Everything in detail, for those who look after the machine. */
function AdvancedStorage(props: SettingsStorageSectionProps) {
  // The props object stays whole because StorageExports, further down, takes it as it is.
  const { viewModel, parts, busy, level, policyTexts } = props
  const { onRescan, onPolicyChange, onSavePolicy, onLevelChange, onReveal } = props
  // `zones` is walked twice: first for owner, state and size, then at the very end for the
  // physical root paths. The scan status is used as a title only once the overview is known, so
  // that no status is claimed before the first read.
  const { scan, volumes, zones } = viewModel
  const t = useT()
  return (
    <details className="panel-card settings-advanced">
      <summary>{t('settings.storage.paths.title')}</summary>
      <SettingsRow title={parts.overview.known && scan.status} description={scan.warning}>
        <Button variant="secondary" compact disabled={busy} onClick={onRescan}>
          {t('settings.storage.scan.action')}
        </Button>
      </SettingsRow>
      {volumes.map((volume) => (
        <div key={volume.id} className="settings-volume">
          <SettingsRow
            title={<span className="settings-path">{volume.id}</span>}
            description={`${t('settings.storage.policy.minimumReserve')}: ${volume.reserve}`}
          >
            <span>
              {volume.free} · {volume.managed} / {volume.capacity}
            </span>
          </SettingsRow>
          <ProgressBar label={volume.id} percent={volume.percentUsed} />
          {volume.warning && <Notice tone="warning">{volume.warning}</Notice>}
        </div>
      ))}
      {zones.map((zone) => (
        <ZoneRow key={zone.id} zone={zone} onReveal={onReveal} />
      ))}
      <NeedsPart title={t('settings.storage.policy.title')} part={parts.policy}>
        <form
          className="settings-form"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew, which
            // would throw away the state of the app. Enter in a field arrives here too, not just a
            // click on the button.
            event.preventDefault()
            // Needs no values: the texts already went up with each change, and the owner of
            // `policyTexts` saves what it holds.
            onSavePolicy()
          }}
        >
          <h3>{t('settings.storage.policy.title')}</h3>
          <fieldset className="settings-fields" disabled={busy}>
            {policyFields.map((field) => (
              <ProductField key={field} label={t(POLICY_FIELDS[field].label)}>
                <input
                  type="number"
                  min={0}
                  step="any"
                  value={policyTexts[field]}
                  placeholder={String(POLICY_FIELDS[field].normal)}
                  onChange={({ currentTarget }) => onPolicyChange(field, currentTarget.value)}
                />
              </ProductField>
            ))}
          </fieldset>
          <p>{t('settings.storage.policy.trashDays')}: 7</p>
          <Button type="submit" variant="secondary" disabled={busy}>
            {t('common.save')}
          </Button>
        </form>
      </NeedsPart>
      <SettingsRow title={t('settings.storage.cleanup.title')}>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame of its own. */}
        <div className="settings-choice" role="group" aria-label={t('settings.storage.cleanup.title')}>
          {(['quick', 'recommended'] as const).map((name) => (
            <button key={name} type="button" aria-pressed={name === level} onClick={() => onLevelChange(name)}>
              {t(`settings.storage.cleanup.${name}`)}
            </button>
          ))}
        </div>
      </SettingsRow>
      <StorageExports {...props} />
      {zones.map((zone) => (
        <SettingsRow key={zone.id} title={zone.label} description={<span className="settings-path">{zone.root}</span>}>
          <ShowZoneButton zone={zone} onReveal={onReveal} />
        </SettingsRow>
      ))}
    </details>
  )
}

/**
 * Shared by ZoneRow and ShowZoneButton; the row passes both values on unchanged.
 */
interface ZoneRowProps {
  zone: StorageZoneView
  onReveal: (item: StorageItem) => void
}

/**
 * One zone with its amounts. A warning does not replace owner and state but stands beside them, so
 * the zone can still be recognised.
 */
function ZoneRow({ zone, onReveal }: ZoneRowProps) {
  return (
    <SettingsRow
      title={zone.label}
      description={
        <>
          <span>
            {zone.owner} · {zone.state}
          </span>
          {zone.warning && <strong>{zone.warning}</strong>}
        </>
      }
    >
      <span className="settings-amount">
        <strong>{zone.size}</strong>
        <small>
          {zone.files} · {zone.policy}
        </small>
      </span>
      <ShowZoneButton zone={zone} onReveal={onReveal} />
    </SettingsRow>
  )
}

/**
 * Stands in both zone lists of AdvancedStorage. It sends the zone's id and not its `root`, so the
 * path on the screen is for reading and does not decide what is opened.
 */
function ShowZoneButton({ zone, onReveal }: ZoneRowProps) {
  const t = useT()
  return (
    <IconButton
      icon={<FolderOpen aria-hidden />}
      label={t('settings.storage.show')}
      onClick={() => onReveal({ kind: 'zone', id: zone.id })}
    />
  )
}

/**
 * Starts the two exports and lists those already made. The starting buttons wait for `busy`; the
 * buttons that show a finished export do not, so an old one can be opened while other work runs.
 */
function StorageExports({ viewModel, busy, onExport, onReveal }: SettingsStorageSectionProps) {
  const t = useT()
  const projectHint = t('settings.storage.exports.projectHint')
  return (
    <section className="settings-form">
      <div className="settings-heading">
        <h3>{t('settings.storage.exports.title')}</h3>
        <p>{t('settings.storage.exports.description')}</p>
      </div>
      <div className="button-row">
        <Button variant="secondary" disabled={busy} onClick={() => onExport('storage_report')}>
          {t('settings.storage.exports.report')}
        </Button>
        <Button variant="secondary" disabled={busy} onClick={() => onExport('support_bundle')}>
          {t('settings.storage.exports.support')}
        </Button>
        <Button variant="secondary" disabled title={projectHint}>
          {t('settings.storage.exports.project')}
        </Button>
      </div>
      <small>{projectHint}</small>
      {viewModel.exports.map((item) => (
        <SettingsRow key={item.id} title={item.title} description={item.detail}>
          <Button variant="secondary" compact onClick={() => onReveal({ kind: 'export', id: item.id })}>
            {t('settings.storage.exports.show')}
          </Button>
        </SettingsRow>
      ))}
    </section>
  )
}
