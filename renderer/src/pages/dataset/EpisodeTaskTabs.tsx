/*
 * Draws one tab for all tasks and one for each task, whose text can be edited in place. Selection
 * and renaming are left to the caller, and an empty selection presses the first tab, which cannot
 * be edited.
 */
import { useT } from '../../shared/i18n'
import { InlineEditableValue, type InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'

interface EpisodeTaskTabsProps {
  /**
   * The task's text serves as the React key, so it must occur only once in the list.
   */
  tasks: readonly { task: string; count: number }[]
  /**
   * Shown as given, not summed from the counts.
   */
  total: number
  /** Empty for all tasks. */
  selected: string
  busy: boolean
  onSelect: (task: string) => void
  /**
   * Gets the present text first, then the new one; its result goes back to the inline editor.
   */
  onRename: (task: string, name: string) => Promise<InlineEditSaveResult>
}

/** The dataset's tasks: to look at one alone, and to correct its words. */
export function EpisodeTaskTabs({ tasks, total, selected, busy, onSelect, onRename }: EpisodeTaskTabsProps) {
  const t = useT()
  return (
    // biome-ignore lint/a11y/useSemanticElements: these buttons are no set of fields.
    <div className="task-tabs" role="group" aria-label={t('data.taskFilter.label')}>
      <span className="task-tabs__tab" data-selected={!selected}>
        <button type="button" aria-pressed={!selected} onClick={() => onSelect('')}>
          {t('data.taskFilter.all')}
        </button>
        <span>{total}</span>
      </span>
      {tasks.map(({ task, count }) => (
        <InlineEditableValue
          key={task}
          className="task-tabs__tab"
          value={task}
          display={(text) => (
            <button type="button" aria-pressed={selected === task} onClick={() => onSelect(task)}>
              <span className="clamped">{text || t('data.taskFilter.unnamed')}</span>
            </button>
          )}
          suffix={<span>{count}</span>}
          ariaLabel={t('data.taskFilter.label')}
          editLabel={`${t('common.edit')}: ${t('data.field.taskText')}`}
          saveLabel={t('common.save')}
          cancelLabel={t('common.cancel')}
          disabled={busy}
          onSave={(name) => onRename(task, name)}
        />
      ))}
    </div>
  )
}
