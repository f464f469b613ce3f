/*
 * Draws one model of the library as a card with an editable name, a button with its main facts,
 * and a row of actions. The card keeps no state: it reads the record through helpers and reports
 * each press to its parent together with the model. ShareButton adds the state of the share job
 * that is stored in the record.
 */
import { Download, Rocket, Share2, Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import type { InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { PanelCard } from '../../shared/kit/PanelCard'
import { asRecord, firstPresent, type JsonObject } from '../../shared/records/record'
import { jobProgress } from './gr00tReadiness'
import { ModelNameEditor } from './ModelNameEditor'
import {
  modelDatasetLabel,
  modelDateTimeText,
  modelDisplayName,
  modelPolicyType,
  modelRecordId,
  modelSourceKind,
  modelTaskText,
  modelTrainSteps,
} from './modelRecord'
import { shareJobIsActive, shareJobSucceeded } from './shareJob'

/**
 * Indexed directly by modelSourceKind with no fallback, so a new kind needs an entry here or its
 * chip stays empty. These labels do not go through t and read the same in each language.
 */
const SOURCES = { cloud_training: 'Cloud', local_training: 'Local', imported: 'Import' }

interface ModelCardProps {
  model: JsonObject
  datasets: readonly JsonObject[]
  /**
   * Locks renaming, exporting, sharing and deleting; looking at the details and the link to run
   * the model stay usable.
   */
  busy: boolean
  /** The one that is to be run next. */
  isNext: boolean
  onInspect: (model: JsonObject) => void
  onRename: (model: JsonObject, name: string) => Promise<InlineEditSaveResult>
  onExport: (model: JsonObject) => void
  onShare: (model: JsonObject) => void
  onDelete: (model: JsonObject) => void
}

/**
 * The callbacks are collected in handlers and called with the model, so a parent can give the same
 * functions to all its cards.
 */
export function ModelCard({ model, datasets, busy, isNext, ...handlers }: ModelCardProps) {
  const t = useT()
  const unknown = t('common.unknown')
  // Without an id the name and the facts button are disabled and the whole row of actions is left
  // out, as the run link has nothing to point to.
  const id = modelRecordId(model)
  // An empty fallback instead of the unknown text, because the card puts a non-breaking space in
  // its place to keep the line's height.
  const task = modelTaskText(model, '')
  // Used both as the line and as its title, so the full text can still be read where the line is
  // cut off.
  const source = t('model.card.source', {
    dataset: modelDatasetLabel(model, datasets),
    time: modelDateTimeText(firstPresent(model, 'created_at', 'createdAt')),
  })
  return (
    <PanelCard as="article" className="library-card">
      <ModelNameEditor
        className="library-card__name"
        name={modelDisplayName(model, unknown)}
        disabled={busy || !id}
        display={(name) => (
          <h2 className="clamped" title={name}>
            {name}
          </h2>
        )}
        onRename={(name) => handlers.onRename(model, name)}
      />
      <button
        type="button"
        className="library-card__facts model-card__facts"
        disabled={!id}
        onClick={() => handlers.onInspect(model)}
      >
        <span className="visually-hidden">{`${t('model.manage.detail')}: ${modelDisplayName(model)}`}</span>
        {/* Also a model without a task has the line, so that all cards are alike. */}
        <strong className="clamped" title={task}>
          {task || '\u00a0'}
        </strong>
        <span className="model-chips">
          <span className="project-chip">{SOURCES[modelSourceKind(model)]}</span>
          <span className="project-chip">
            {t('model.card.policy', { policy: modelPolicyType(model, unknown).toUpperCase() })}
          </span>
          <span className="project-chip">{t('model.card.steps', { steps: modelTrainSteps(model) ?? unknown })}</span>
        </span>
        <small className="clamped" title={source}>
          {source}
        </small>
      </button>
      {id && (
        <div className="model-card__actions">
          <a
            className="button"
            data-variant={isNext ? 'primary' : 'secondary'}
            href={`#/run?model_id=${encodeURIComponent(id)}`}
          >
            <Rocket aria-hidden />
            {t('model.run')}
          </a>
          <Button
            variant="secondary"
            icon={<Download aria-hidden />}
            disabled={busy}
            onClick={() => handlers.onExport(model)}
          >
            {t('model.archive.export')}
          </Button>
          <ShareButton share={asRecord(model.share)} busy={busy} onClick={() => handlers.onShare(model)} />
          <IconButton
            variant="danger"
            icon={<Trash2 aria-hidden />}
            label={t('common.delete')}
            disabled={busy}
            onClick={() => handlers.onDelete(model)}
          />
        </div>
      )}
    </PanelCard>
  )
}

/** While the model is uploaded, a ring around the button tells how far it is. */
function ShareButton({ share, busy, onClick }: { share: JsonObject; busy: boolean; onClick: () => void }) {
  const t = useT()
  // The circle's pathLength is 100, so the percentage serves directly as the length of the dash:
  // 40 draws 40 of 100. At 0 there would be nothing to see, so a quarter of the ring is drawn
  // instead and data-turning is set.
  const percent = jobProgress(share)
  // An undefined data-state leaves the attribute out, so only a share that succeeded is marked.
  // The ring shows only while the job is active, and the button is not locked by the job itself,
  // only by busy.
  return (
    <span className="model-share" data-state={shareJobSucceeded(share) ? 'shared' : undefined}>
      <IconButton icon={<Share2 aria-hidden />} label={t('model.share')} disabled={busy} onClick={onClick} />
      {shareJobIsActive(share) && (
        <svg viewBox="0 0 40 40" data-turning={percent === 0} aria-hidden>
          <circle cx="20" cy="20" r="18" pathLength={100} strokeDasharray={`${percent || 25} 100`} />
        </svg>
      )}
    </span>
  )
}
