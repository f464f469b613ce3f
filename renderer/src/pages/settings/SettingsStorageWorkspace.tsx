/*
 * Owns the state behind the storage page and carries out what its buttons ask for. Three parts are
 * read from the backend, joined with the plan and the exports into a view model, and handed to
 * SettingsStorageSection. Work on the disk goes two ways in a fixed order: the backend records the
 * plan or command and sends back its identity, this is compared with what was asked, and then the
 * desktop shell is told to act. While a scan, transaction or export is active, the parts are read
 * again on a timer.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { usePart } from '../../shared/hooks/usePart'
import { useT } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { useLastingAction } from '../../shared/useLastingAction'
import { SettingsStorageSection } from './SettingsStorageSection'
import {
  buildSettingsStorageViewModel,
  type CleanupLevel,
  type PolicyDraft,
  type StorageCommand,
  type StorageItem,
  storageActivityActive,
  storagePolicyPayload,
  storagePolicyTexts,
} from './storageViewModel'

/**
 * Milliseconds between two looks while work is going on.
 */
const POLL_MS = 1500

interface SettingsStorageWorkspaceProps {
  /** Its section is on the screen. Elsewhere it asks nothing, and keeps what it holds. */
  active: boolean
  action: AsyncAction
}

/**
 * Shows what fills the disk, and cleans up. The backend writes down what is to be done; the shell does it while the
 * backend is stopped, and only what was written down.
 */
export function SettingsStorageWorkspace({ active, action }: SettingsStorageWorkspaceProps) {
  const t = useT()
  const { run: runLasting } = useLastingAction(action)
  const [scan, setScan] = useState<JsonObject>({})
  const [plan, setPlan] = useState<JsonObject | null>(null)
  const [confirming, setConfirming] = useState(false)
  const [level, setLevel] = useState<CleanupLevel>('recommended')
  // Holds just the fields that were typed in; `storagePolicyTexts` joins it with the stored
  // policy.
  const [draft, setDraft] = useState<PolicyDraft>({})
  const [exports, setExports] = useState<readonly JsonObject[]>([])
  // Off the screen the load resolves to null without a request.
  const whileActive = (load: () => Promise<unknown>) => async () => (active ? load() : null)
  const overview = usePart('overview', whileActive(api.getStorageOverview), asRecord, [active])
  const policy = usePart('policy', whileActive(api.getStoragePolicy), asRecord, [active])
  const transaction = usePart('transaction', whileActive(api.getCurrentStorageTransaction), asRecord, [active])
  const parts = { overview, policy, transaction }
  const policyTexts = storagePolicyTexts(policy.value, draft)
  const reload = () => Promise.all(Object.values(parts).map((part) => part.reload()))

  const working = active && storageActivityActive(scan, transaction.value, asRecord(exports.at(-1)))
  // `reload` is a new function on each render. As an effect event it can be called from the timer
  // without being a dependency, which would restart the interval every time.
  const lookAgain = useEffectEvent(reload)
  useEffect(() => {
    if (!working) return
    const timer = setInterval(() => lookAgain(), POLL_MS)
    return () => clearInterval(timer)
  }, [working])

  // Resolves to whether the operation succeeded, so that callers clear their state only then.
  async function run(operation: () => Promise<unknown>, doneText: string): Promise<boolean> {
    const done = await runLasting(operation, doneText)
    // Also after a failure: part of it may have been done.
    void reload()
    return done
  }

  const rescan = () => run(async () => setScan(asRecord(await api.createStorageScan())), t('settings.storage.scanDone'))

  async function savePolicy() {
    const saved = await run(
      () => api.updateStoragePolicy(storagePolicyPayload(policyTexts)),
      t('settings.storage.policySaved'),
    )
    // What was saved stays in the fields until the stored policy has been read again.
    if (!saved) return
    const read = await policy.reload()
    // Each keystroke makes a new draft object, so the comparison by identity tells whether
    // anything was typed since Save. Save 10, then type 12 before the read returns: `last` is no
    // longer `draft`, and the 12 stays.
    if (read.ok && !read.data.missing) setDraft((last) => (last === draft ? {} : last))
  }

  const previewCleanup = () =>
    action.run(async () => {
      setPlan(asRecord(await api.createStorageCleanupPlan(level)))
      // A new plan needs its own confirmation, so a dialog opened for the one before must close.
      setConfirming(false)
    }, t('settings.storage.planReady'))

  async function executePlan() {
    const { planId, digest } = identityOf(plan)
    if (!planId || !digest) return
    const submitted = await run(async () => {
      const confirmed = identityOf(await api.confirmStoragePlan(planId, digest))
      // Asked for 'plan' with 'd1' and answered 'plan' with 'other', this throws before the shell
      // hears of it.
      if (confirmed.planId !== planId || confirmed.digest !== digest) {
        throw new Error('Storage plan confirmation identity mismatch.')
      }
      const execute = window.webui?.executeStoragePlan
      if (!execute) throw new Error('Desktop storage supervisor is unavailable.')
      requireDone(await execute({ planId, digest }), 'Desktop storage execution failed.')
    }, t('settings.storage.executionStarted'))
    // After a failure the plan and the dialog stay, so the operator can read the error and try
    // again.
    if (!submitted) return
    setConfirming(false)
    setPlan(null)
  }

  /** Restoring a cleanup takes its transaction back. */
  function command(transactionId: string, name: StorageCommand, restores = false) {
    const sentText = {
      pause: t('settings.storage.transaction.pauseSent'),
      resume: t('settings.storage.transaction.resumeSent'),
      rollback: restores ? t('settings.storage.restoreSent') : t('settings.storage.transaction.rollbackSent'),
    }
    const subject = restores ? 'rollback' : 'command'
    return run(async () => {
      const saved = asRecord(await api.commandStorageTransaction(transactionId, name))
      // The shell may act only on a command that the backend recorded for this very transaction
      // and action.
      if (str(firstPresent(saved, 'transaction_id', 'transactionId'), '') !== transactionId || saved.action !== name) {
        throw new Error(`Storage ${subject} persistence identity mismatch.`)
      }
      const execute = window.webui?.executeStorageCommand
      if (!execute) throw new Error('Desktop storage command supervisor is unavailable.')
      requireDone(await execute({ transactionId, action: name }), `Desktop storage ${subject} failed.`)
    }, sentText[name])
  }

  const createExport = (kind: 'storage_report' | 'support_bundle') =>
    run(async () => {
      const item = asRecord(await api.createStorageExport(kind))
      // An export with the same id is replaced and moves to the end: a, b and a new a give b, a.
      // The last entry is thus the newest, which `working` relies on.
      setExports((last) => [...last.filter(({ export_id }) => export_id !== item.export_id), item])
    }, t('settings.storage.exportDone'))

  const reveal = (item: StorageItem) =>
    action.run(async () => {
      // Without the desktop shell this gives undefined, which the next line treats like a refusal.
      const shown = await window.webui?.showStorageItem?.(item)
      if (!shown?.ok) throw new Error(t('settings.storage.revealUnavailable'))
    })

  // Must come after the hooks, which React needs in the same order on each render.
  if (!active) return null
  return (
    <SettingsStorageSection
      viewModel={buildSettingsStorageViewModel({ parts, plan, exports, translate: t })}
      parts={parts}
      busy={action.busy}
      level={level}
      policyTexts={policyTexts}
      confirming={confirming}
      onRescan={rescan}
      onPolicyChange={(field, text) => setDraft((last) => ({ ...last, [field]: text }))}
      onSavePolicy={savePolicy}
      onLevelChange={setLevel}
      onPreviewCleanup={previewCleanup}
      onConfirmingChange={setConfirming}
      onExecutePlan={executePlan}
      onCommand={command}
      onExport={createExport}
      onReveal={reveal}
    />
  )
}

function identityOf(plan: unknown) {
  const record = asRecord(plan)
  return { planId: str(firstPresent(record, 'plan_id', 'planId'), ''), digest: str(record.digest, '') }
}

function requireDone({ ok, error, error_name: errorName }: JsonObject, failureText: string) {
  // Only an explicit false is a failure. `{ ok: false }` throws the given text; with an `error`
  // string, that one is thrown.
  if (ok === false) throw Object.assign(new Error(str(error, failureText)), { errorName })
}
