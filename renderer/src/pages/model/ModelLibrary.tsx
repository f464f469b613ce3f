/*
 * Shows the models of this computer as a grid of cards and lets the operator inspect, rename,
 * export, import, share and delete them. The outer component reads the list and picks grid, error
 * or skeleton; the grid gets the list together with one callback that reads it again. Successful
 * renames and deletions call that callback and do not patch the list in place. Which dialog is
 * open follows from state that holds the model concerned. Busy states are kept apart, so a long
 * deletion does not lock the rest.
 */
import { RefreshCw, Trash2, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { api, describeTaskError } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { usePart } from '../../shared/hooks/usePart'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import type { InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { EmptyState } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { Skeleton } from '../../shared/kit/Skeleton'
import { pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import { inlineNameConflictMessage } from '../../shared/nameEdit'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { ModelArchiveExportModal } from './ModelArchiveExportModal'
import { ModelArchiveImportModal } from './ModelArchiveImportModal'
import { ModelCard } from './ModelCard'
import { ModelDetailSection } from './ModelDetailSection'
import { ModelShareModal } from './ModelShareModal'
import { activeModelArchiveExport } from './modelArchiveExport'
import { modelDetailViewModel } from './modelDetailViewModel'
import {
  isDuplicateModelName,
  modelDisplayName,
  modelListItems,
  modelRecordId,
  modelsNewestFirst,
  modelTaskText,
} from './modelRecord'
import { useModelArchiveImport } from './useModelArchiveImport'
import { useModelShare } from './useModelShare'

/**
 * Only the models hold back the page; the other two parts may fill in later, while the grid is
 * already in use.
 */
interface Library {
  models: JsonObject[]
  /** What tells of the models' making and use; empty until it is read. */
  datasets: JsonObject[]
  setup: JsonObject
}

/** All models that this computer has. */
export function ModelLibrary() {
  const t = useT()
  // Fails without the models themselves: "no models" must never stand for "not read".
  const { data, error, reload } = useResource(
    async () => modelsNewestFirst(modelListItems({ models: await api.getModels() }, 'models')),
    [],
  )
  const datasets = usePart('datasets', api.getDatasets, readDatasets)
  const setup = usePart('setup', api.getSetup, asRecord)
  // Data is tested before the error, so as long as there is a list it stays on screen, whatever
  // the error says.
  if (data) {
    const library = { models: data, datasets: datasets.value, setup: setup.value }
    return (
      <ModelGrid
        library={library}
        refreshModelsSilently={() => {
          // The datasets are read again alongside but not awaited: the returned promise is that of
          // the models alone.
          void datasets.reload()
          return reload({ silent: true })
        }}
      />
    )
  }
  if (error) return <ScreenPlaceholder title={t('model.listTitle')} error={error} onRetry={reload} />
  return <ModelLibrarySkeleton />
}

/**
 * Defined outside the component, so usePart gets the same function on every render.
 */
const readDatasets = (datasets: unknown) => modelListItems({ datasets }, 'datasets')

/**
 * Asks the backend afresh, not the list on screen, because it serves to check whether a write took
 * effect. It gives undefined when no model has the id; a rejected read passes its error on, so it
 * is not mistaken for a deleted model.
 */
async function findModel(id: string) {
  const models = modelListItems({ models: await api.getModels() }, 'models')
  return models.find((model) => modelRecordId(model) === id)
}

/**
 * Repeats the header and grid classes of ModelGrid with its controls disabled, so a change to that
 * layout belongs here too.
 */
function ModelLibrarySkeleton() {
  const t = useT()
  return (
    <div className="models" aria-busy>
      <header className="models__header">
        <h1>{t('model.listTitle')}</h1>
        <IconButton icon={<RefreshCw aria-hidden />} label={t('common.refresh')} disabled />
        <Button variant="secondary" icon={<Upload aria-hidden />} disabled>
          {t('model.archive.import')}
        </Button>
      </header>
      <div className="models__grid" role="status" aria-label={t('model.loading')}>
        {[1, 2, 3, 4, 5, 6].map((card) => (
          <PanelCard key={card} className="library-card">
            <Skeleton parts={['title', 'text', 'hint', 'hint', 'control']} />
          </PanelCard>
        ))}
      </div>
    </div>
  )
}

function ModelGrid({
  library: { models, datasets, setup },
  refreshModelsSilently,
}: {
  library: Library
  refreshModelsSilently: () => Promise<unknown>
}) {
  const t = useT()
  // Shared by the header, the cards, sharing and the export dialog: while it is busy, the controls
  // that take its busy flag are locked together.
  const action = useToldAction('model-library-action-feedback')
  const reading = useAsyncAction()
  useActionToastFeedback(reading.errorNotice, '', { key: 'model-library-detail-feedback' })
  // Large models take their time, and nothing else waits for them, nor for a name.
  const deletion = useToldAction('model-library-deletion-feedback')
  const renaming = useToldAction('model-library-rename-feedback')
  // Holds the record from getModel, not the entry of the list; null means that no detail is open.
  const [detail, setDetail] = useState<JsonObject | null>(null)
  /** The model whose detail is being read, until the operator goes on to something else. */
  const awaitedId = useRef('')
  const [exported, setExported] = useState<JsonObject | null>(null)
  const [deleted, setDeleted] = useState<JsonObject | null>(null)
  const archive = useModelArchiveImport(models, refreshModelsSilently)
  const share = useModelShare({ action, models, refreshModelsSilently })

  // Notes the id as awaited and compares it again when the answer is there. If the operator
  // clicked elsewhere meanwhile, the note is empty or names another model, and the late record is
  // dropped instead of covering what is open now.
  function inspect(model: JsonObject) {
    const id = modelRecordId(model)
    awaitedId.current = id
    void reading.run(async () => {
      try {
        const record = asRecord(await api.getModel(id))
        if (awaitedId.current === id) setDetail(record)
      } catch (error) {
        // A failure to read a detail that nobody awaits any more is swallowed, so it raises no
        // toast.
        if (awaitedId.current === id) throw error
      }
    })
  }

  // The result steers the inline editor: false after a toast for a missing id or name, a message
  // for the field when the rename is refused, and ok once it is done.
  async function rename(model: JsonObject, name: string): Promise<InlineEditSaveResult> {
    const id = modelRecordId(model)
    if (!id || !name) {
      pushToast(t('model.manage.nameRequired'), 'warning')
      return false
    }
    const fieldError = t('common.nameDuplicate')
    // Spares a request when the list on screen already has the name. The backend can still refuse
    // one, since that list may be out of date; that case is handled after the write.
    if (isDuplicateModelName(models, name, id)) return { ok: false, fieldError }
    // Besides the write, writeOrSee gets a look at whether the model now bears the new name, which
    // can settle a rename whose answer did not arrive.
    const result = await renaming.runResult(() =>
      writeOrSee(
        () => api.updateModel(id, { name }),
        async () => modelDisplayName(await findModel(id)) === name,
      ),
    )
    if (!result.ok) return { ok: false, fieldError: inlineNameConflictMessage(result.error, fieldError) }
    pushToast(t('model.manage.renamed'))
    // Not awaited, so the editor can close without waiting for the new list.
    void refreshModelsSilently()
    return { ok: true }
  }

  // One export runs at a time. While model a is exporting, asking for b gives a toast that names
  // a, but asking for a again opens its dialog.
  function openExport(model: JsonObject) {
    const active = activeModelArchiveExport()
    if (active && active.id !== modelRecordId(model)) {
      // The exporting model may have left the list, so its id is passed along for the message.
      const other = models.find((candidate) => modelRecordId(candidate) === active.id)
      pushToast(t('model.archive.exportBusy', { name: modelDisplayName(other, active.id) }), 'warning')
      return
    }
    setExported(model)
  }

  async function confirmDeletion() {
    // Guards against a second confirmation while the first deletion is still running.
    if (!deleted || deletion.busy) return
    const id = modelRecordId(deleted)
    // Here the look succeeds when the id is gone from a fresh list, so a deletion without an
    // answer can still be recognised.
    const done = await deletion.run(() =>
      writeOrSee(
        () => api.deleteModel(id),
        async () => !(await findModel(id)),
      ),
    )
    if (!done) return
    pushToast(t('model.manage.deleted'))
    // The dialog can be dismissed while the deletion runs, and another model asked about. Only the
    // question that was answered is cleared; a newer one stays open.
    setDeleted((asked) => (asked === deleted ? null : asked))
    void refreshModelsSilently()
  }

  return (
    <div
      className="models"
      onClickCapture={() => {
        // The capture phase runs before a card's own handler: each click in here first drops the
        // awaited detail, and a click that inspects then sets its id. In the bubble phase the id
        // just set would be wiped again.
        awaitedId.current = ''
      }}
    >
      <header className="models__header">
        <h1 tabIndex={-1}>{t('model.listTitle')}</h1>
        <IconButton
          icon={<RefreshCw aria-hidden />}
          label={t('common.refresh')}
          disabled={action.busy}
          onClick={refreshModelsSilently}
        />
        <Button variant="secondary" icon={<Upload aria-hidden />} disabled={action.busy} onClick={archive.open}>
          {t('model.archive.import')}
        </Button>
      </header>
      {models.length > 0 ? (
        <div className="models__grid">
          {models.map((model, index) => (
            <ModelCard
              key={modelRecordId(model, `model-row-${index}`)}
              model={model}
              datasets={datasets}
              busy={action.busy}
              isNext={index === 0}
              onInspect={inspect}
              onRename={rename}
              onExport={openExport}
              onShare={share.open}
              onDelete={setDeleted}
            />
          ))}
        </div>
      ) : (
        <div className="models__empty">
          <EmptyState title={t('model.empty.models')} message={t('model.empty.globalBody')} />
          <a className="button" data-variant="primary" href="#/model">
            {t('model.empty.goTraining')}
          </a>
        </div>
      )}
      {detail && (
        <ModelDetailSection
          model={modelDetailViewModel(detail, datasets, setup, t)}
          error={describeTaskError(detail)}
          busy={action.busy}
          onBack={() => setDetail(null)}
          onRename={(name) => rename(detail, name)}
        />
      )}
      {archive.isOpen && <ModelArchiveImportModal archive={archive} />}
      {exported && <ModelArchiveExportModal model={exported} action={action} onClose={() => setExported(null)} />}
      {share.model && <ModelShareModal share={share} busy={action.busy} />}
      {deleted && (
        <ConfirmDialog
          title={t('model.manage.deleteTitle')}
          hint={t('model.manage.deleteHint')}
          confirmLabel={t('common.delete')}
          confirmIcon={<Trash2 aria-hidden />}
          confirmTone="danger"
          busy={deletion.busy}
          dismissible
          onClose={() => setDeleted(null)}
          onConfirm={confirmDeletion}
        >
          <p className="model-summary">
            <strong className="clamped">{modelDisplayName(deleted)}</strong>
            <span className="clamped">{modelTaskText(deleted, '')}</span>
          </p>
          <p>{t('model.manage.deleteWarning')}</p>
        </ConfirmDialog>
      )}
    </div>
  )
}
