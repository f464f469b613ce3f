/*
 * Lets the user name a new dataset and tick the datasets to be merged into it. Selection,
 * validation and sending live in the merge workspace passed in; this dialog renders its values and
 * hands each press back to it. A changed tick comes back as a new selected list, from which the
 * button label, the count in the legend and the preview are derived again.
 */
import { Check, Combine } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Modal } from '../../shared/kit/Modal'
import { NewDatasetNameField } from './NewDatasetNameField'
import type { useDatasetMergeWorkspace } from './useDatasetMergeWorkspace'

export function DatasetMergeModal({ merge }: { merge: ReturnType<typeof useDatasetMergeWorkspace> }) {
  const t = useT()
  const { items, selected, selectable, totals, name, nameError, busy, canSubmit } = merge
  // A merge needs two sources. With none selected 2 are missing, with one 1, and with three the
  // result is -1, which is why the button's title asks for a value above zero. A name error takes
  // precedence over that hint, so the user reads about one obstacle at a time.
  const missing = 2 - selected.length
  return (
    <Modal
      title={t('data.merge.title')}
      hint={t('data.merge.hint')}
      size="wide"
      className="merge-dialog"
      onClose={merge.close}
      footer={
        <>
          <p className="merge-dialog__result">{t('data.merge.resultHint')}</p>
          <Button variant="secondary" disabled={busy} onClick={merge.close}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            icon={<Combine aria-hidden />}
            busy={busy}
            disabled={!canSubmit}
            title={nameError || (missing > 0 ? t('data.merge.remaining', { count: missing }) : undefined)}
            onClick={merge.submit}
          >
            {t('data.merge.submitCount', { count: selected.length })}
          </Button>
        </>
      }
    >
      <NewDatasetNameField
        label={t('data.merge.name')}
        name={name}
        placeholder={t('data.merge.namePlaceholder')}
        error={nameError}
        busy={busy}
        onChange={merge.rename}
        onSubmit={merge.submit}
      />
      <fieldset className="merge-dialog__sources">
        <legend>
          <strong>{t('data.merge.sources')}</strong>
          <small>{t('data.merge.sourcesHint')}</small>
          <span>{t('data.merge.selectedCount', { selected: selected.length, total: selectable })}</span>
        </legend>
        {items.map(({ key, id, name, task, taskCount, episodeCount, disabledReason }) => {
          // Ticks are matched by id, the same value that toggle receives, while key only serves
          // React. Inside this callback name is the source dataset's and hides the new dataset's
          // name from above. An empty disabledReason means the source can be chosen; other text
          // both blocks the checkbox and is shown as the explanation.
          const isSelected = selected.some((item) => item.id === id)
          return (
            <label key={key} data-disabled={disabledReason !== ''}>
              <input
                type="checkbox"
                className="visually-hidden"
                checked={isSelected}
                disabled={busy || disabledReason !== ''}
                onChange={() => merge.toggle(id)}
              />
              <span className="merge-dialog__mark">{isSelected && <Check aria-hidden />}</span>
              <span>
                <strong className="clamped">{name}</strong>
                <small className="clamped">{task}</small>
              </span>
              <small>{t('data.merge.preview.perDataset', { tasks: taskCount, episodes: episodeCount })}</small>
              {disabledReason && <small className="merge-dialog__reason">{disabledReason}</small>}
            </label>
          )
        })}
      </fieldset>
      <p className="merge-dialog__preview" aria-live="polite">
        {selected.length > 0 && (
          <>
            <strong>{t('data.merge.preview.title')}</strong>{' '}
            {totals.tasks === null
              ? t('data.merge.preview.loading')
              : t('data.merge.preview.totals', { tasks: totals.tasks, episodes: totals.episodes })}
          </>
        )}
      </p>
    </Modal>
  )
}
