/*
 * Shows the actions as a table, with recording and importing in its head. The rows arrive as
 * finished view models, and what the operator does ends in callbacks of the parent, which owns the
 * state. Several flags decide together which controls can be used, and they bar different things.
 * The error and the draft stand above the table, while a placeholder replaces it.
 */
import { ChartSpline, Circle, Download, LoaderCircle, Play, Square, Trash2, Upload } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { InlineEditableValue, type InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { ErrorNotice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { ActivityListRowViewModel } from './activityListViewModel'

interface ActivityListSectionProps extends ActivityListRowActions {
  /**
   * An empty list still draws the table, with one line across its seven columns; the colSpan there
   * must follow the number of columns.
   */
  rows: readonly ActivityListRowViewModel[]
  /** Stands in place of the rows while they are not known. */
  placeholder: ReactNode
  /** Why the rows may be old. */
  error: string
  /** The form for a new action. */
  draft: ReactNode
  /**
   * Without it the record button is left out, while importing is still offered.
   */
  offersRecording: boolean
  /** The arm cannot be used now. */
  locked: boolean
  onRecord: () => void
  onImport: (archive: File) => unknown
}

/**
 * The same values go to every row, so a row compares its own id with startingId and transfer to
 * learn whether it is meant. If transfer is "import", the import button shows as busy and every
 * export is disabled; if it is an action's id, that row's export shows as busy and importing is
 * disabled too. So one transfer runs at a time.
 */
interface ActivityListRowActions {
  /**
   * In a row this bars playback and export, whereas busy bars renaming and deletion.
   */
  locked: boolean
  /** Something is under way that must not be disturbed. */
  busy: boolean
  /** The action whose playback is about to begin. */
  startingId: string
  /**
   * Turns the icon of the stop button into a spinner but does not disable it, so onStop can be
   * called again while a stop is pending.
   */
  stopPending: boolean
  /** What is being imported or exported: the id of an action, or "import". */
  transfer: string
  onRename: (id: string, name: string) => Promise<InlineEditSaveResult>
  onPlay: (id: string) => void
  onStop: () => unknown
  /**
   * Is called for a row that is already selected too, so the parent decides what a second press
   * means.
   */
  onShowCurves: (id: string) => void
  onExport: (id: string) => unknown
  onDelete: (action: { id: string; name: string }) => void
}

export function ActivityListSection(props: ActivityListSectionProps) {
  // locked is taken out here and must be handed to the rows by name. transfer stays among the
  // rowActions, which is why the head reads it from props.
  const { rows, placeholder, error, draft, offersRecording, locked, onRecord, onImport, ...rowActions } = props
  const t = useT()
  // The file input is hidden, and the import button opens it by a click through this ref.
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <PanelCard className="activity-list">
      <header className="activity-list__header">
        <h2>{t('activity.actions.listTitle')}</h2>
        {offersRecording && (
          <Button
            variant="primary"
            icon={<Circle fill="currentColor" aria-hidden />}
            disabled={locked}
            onClick={onRecord}
          >
            {t('activity.actions.add')}
          </Button>
        )}
        <IconButton
          icon={<Upload aria-hidden />}
          label={t('activity.actions.import')}
          busy={props.transfer === 'import'}
          disabled={locked || props.transfer !== ''}
          onClick={() => chooser.current?.click()}
        />
        <input
          ref={chooser}
          type="file"
          accept=".zip,application/zip"
          hidden
          onChange={({ currentTarget }) => {
            // Must be read before the value is cleared, because clearing empties the list of files
            // as well.
            const archive = currentTarget.files?.[0]
            // The choice can be empty, and then nothing is imported.
            if (archive) onImport(archive)
            currentTarget.value = '' // The same file can be chosen again.
          }}
        />
      </header>
      <ErrorNotice error={error} />
      {draft}
      {placeholder ?? (
        <table>
          <thead>
            <tr>
              <th>
                {t('activity.actions.column.name')} ({rows.length})
              </th>
              <th>{t('activity.actions.robotType')}</th>
              <th>{t('activity.actions.column.runnable')}</th>
              <th>{t('activity.actions.column.frames')}</th>
              <th>{t('activity.actions.column.duration')}</th>
              <th>{t('activity.actions.column.createdAt')}</th>
              <th>{t('activity.actions.column.actions')}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => (
              <ActivityListRow key={row.key} row={row} locked={locked} {...rowActions} />
            ))}
            {rows.length === 0 && (
              <tr>
                <td colSpan={7} className="activity-list__empty">
                  {t('activity.actions.emptyBody')}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      )}
    </PanelCard>
  )
}

interface ActivityListRowProps extends ActivityListRowActions {
  row: ActivityListRowViewModel
}

/**
 * The callbacks are gathered under "on", apart from the values that decide how the row looks.
 */
function ActivityListRow({ row, locked, busy, startingId, stopPending, transfer, ...on }: ActivityListRowProps) {
  const t = useT()
  // Without a targetId there is nothing to act on: the name is plain text and the last cell stays
  // empty.
  const { targetId, name, runnable, playingActive } = row
  // While the action plays, stop takes the place of play and depends on neither locked nor busy,
  // so it stays usable when the rest of the row is barred. Play needs an unlocked list and a
  // runnable action. A reason against playback becomes both the tooltip and the accessible name;
  // an empty one is turned into undefined, since an empty string would otherwise be set as the
  // attribute.
  return (
    <tr className="activity-list__row" data-selected={row.selected} data-playing={playingActive}>
      <td>
        {targetId ? (
          <InlineEditableValue
            value={name}
            ariaLabel={t('activity.actions.name')}
            editLabel={t('activity.actions.rename')}
            saveLabel={t('common.save')}
            cancelLabel={t('common.cancel')}
            disabled={busy}
            onSave={(text) => on.onRename(targetId, text)}
          />
        ) : (
          <strong>{name}</strong>
        )}
      </td>
      <td>{row.robotType}</td>
      <td>
        <span className="status-badge" data-tone={runnable ? 'good' : 'neutral'}>
          {row.runnableLabel}
        </span>
      </td>
      <td>{row.frames}</td>
      <td>{row.duration}</td>
      <td>{row.createdAt}</td>
      <td>
        {targetId && (
          <div className="activity-list__actions">
            {playingActive ? (
              <Button
                variant="danger"
                compact
                icon={
                  stopPending ? (
                    <LoaderCircle className="spinner" aria-hidden />
                  ) : (
                    <Square fill="currentColor" aria-hidden />
                  )
                }
                aria-busy={stopPending}
                onClick={on.onStop}
              >
                {t('activity.actions.stopPlayback')}
              </Button>
            ) : (
              <Button
                variant="secondary"
                compact
                icon={<Play aria-hidden />}
                busy={startingId === targetId}
                disabled={locked || !runnable}
                title={row.playbackDisabledReason || undefined}
                aria-label={row.playbackDisabledReason || undefined}
                onClick={() => on.onPlay(targetId)}
              >
                {t('activity.actions.playback')}
              </Button>
            )}
            <Button
              variant="secondary"
              compact
              icon={<ChartSpline aria-hidden />}
              className="activity-list__curves"
              title={t('activity.actions.jointCurves')}
              aria-pressed={row.selected}
              onClick={() => on.onShowCurves(targetId)}
            >
              <span>{t('activity.actions.jointCurves')}</span>
            </Button>
            <IconButton
              icon={<Download aria-hidden />}
              label={t('activity.actions.export')}
              busy={transfer === targetId}
              disabled={locked || transfer !== ''}
              onClick={() => on.onExport(targetId)}
            />
            <IconButton
              icon={<Trash2 aria-hidden />}
              label={t('common.delete')}
              disabled={busy}
              onClick={() => on.onDelete({ id: targetId, name })}
            />
          </div>
        )}
      </td>
    </tr>
  )
}
