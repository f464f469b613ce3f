/*
 * Dialog with the details of one model: identity, fit with the current robot, training source and
 * technical facts. Its values come ready from the view model, so what is decided here is mostly
 * which text stands in for a missing one. Renaming is the only change it offers, and it is passed
 * on to the parent.
 */
import { useT } from '../../shared/i18n'
import type { InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { ErrorNotice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ModelFacts } from './ModelFacts'
import { ModelNameEditor } from './ModelNameEditor'
import type { ModelDetailViewModel } from './modelDetailViewModel'

interface ModelDetailSectionProps {
  model: ModelDetailViewModel
  /** What the backend reports against the model itself. */
  error: string
  /**
   * Locks only the name, which is also locked for a model without an id.
   */
  busy: boolean
  /**
   * Also called for a click on the backdrop, since the dialog sets closeOnBackdrop.
   */
  onBack: () => void
  onRename: (name: string) => Promise<InlineEditSaveResult>
}

export function ModelDetailSection({ model, error, busy, onBack, onRename }: ModelDetailSectionProps) {
  const t = useT()
  // The compatibility value is part of two translation keys, the verdict and its hint, so a new
  // value needs a text under both. An empty list of supported robots joins to an empty string,
  // which makes way for the unknown text.
  const { compatibility, dataset, supportedRobots } = model
  return (
    <Modal
      title={t('model.manage.detail')}
      hint={t('model.manage.detailHint')}
      size="wide"
      closeOnBackdrop
      onClose={onBack}
    >
      <div className="model-detail__identity">
        <ModelNameEditor
          name={model.title}
          disabled={busy || !model.id}
          onRename={onRename}
          display={(name) => <h3>{name}</h3>}
        />
        <p>{model.task || t('model.manage.taskUnavailable')}</p>
        <p className="model-chips">
          <span className="status-badge" data-tone={model.statusTone}>
            {model.status}
          </span>
          <span className="project-chip">{model.sourceLabel}</span>
          <span className="project-chip">{model.policy}</span>
        </p>
      </div>
      <ErrorNotice error={error} />
      <section className="model-fit" data-fit={compatibility}>
        <small>{t('model.manage.compatibility')}</small>
        <strong>{t(`run.model.compatibility.${compatibility}`)}</strong>
        <p>{t(`model.manage.compatibilityHint.${compatibility}`)}</p>
        <ModelFacts
          rows={[
            [t('model.manage.currentRobot'), model.currentRobot],
            [
              t('model.manage.supportedRobots'),
              supportedRobots.join(' · ') || t('model.manage.supportedRobotsUnknown'),
            ],
          ]}
        />
      </section>
      <section>
        <small>{t('model.manage.trainingSource')}</small>
        <h3>{t('model.manage.trainingSourceTitle')}</h3>
        <ModelFacts
          rows={[
            [
              t('model.dataset'),
              dataset ? <DatasetLink key="dataset" dataset={dataset} /> : t('model.manage.datasetUnavailable'),
            ],
            ...model.trainingRows,
          ]}
        />
      </section>
      <details>
        <summary>{t('model.manage.technicalInfo')}</summary>
        <ModelFacts rows={model.technicalRows} />
      </details>
    </Modal>
  )
}

/**
 * Takes only a dataset that exists; a model without one gets its own text from the caller.
 */
function DatasetLink({ dataset: { label, href } }: { dataset: NonNullable<ModelDetailViewModel['dataset']> }) {
  const t = useT()
  // A dataset without an href keeps its label, so the operator still sees what the model was
  // trained on, but marked as unavailable.
  return href ? <a href={href}>{label}</a> : `${label} · ${t('common.unavailable')}`
}
