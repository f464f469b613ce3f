/*
 * Turns the recorded actions, the present arm and the running job into finished rows for the
 * activity list. The actions are sorted, then filtered, then translated into display texts, and
 * the input array is left as it was. Missing figures become the text for unknown, so a view need
 * not handle null.
 */
import type { ActionJob } from '../../shared/arms/actionJob'
import type { Translator } from '../../shared/i18n'
import {
  actionDateTimeText,
  actionListRobotLabel,
  actionRobotTypesCompatible,
  actionsNewestFirst,
  type RecordedAction,
} from './actionRecord'

interface ListInput {
  actions: readonly RecordedAction[]
  /** The arm that is set up now. */
  robotType: string
  /**
   * An empty string selects nothing, not even an action that has no id either.
   */
  selectedId: string
  machineState: string
  /**
   * Its `actionId` links the job to a row; with null no row counts as at work.
   */
  job: ActionJob | null
  t: Translator
}

/**
 * Derived from the builder, so a change to the returned row changes this type too.
 */
export type ActivityListRowViewModel = ReturnType<typeof buildActivityListViewModel>[number]

export function buildActivityListViewModel({ actions, robotType, selectedId, machineState, job, t }: ListInput) {
  // The check for an empty id keeps actions without one from matching a job that names none.
  const isAtWork = ({ id }: RecordedAction) => id !== '' && id === job?.actionId
  return (
    actionsNewestFirst(actions)
      // What is being recorded has a card of its own, and no motion yet.
      .filter((action) => !isAtWork(action) || (machineState !== 'recording' && action.frameCount !== 0))
      .map((action, position) => {
        // An action without id gets a key from its place after sorting and filtering, such as
        // `action-row-3`. That key can change with the list and is no id, which is why `targetId`
        // stays empty.
        const key = action.id || `action-row-${position}`
        // An unknown robot type on either side counts as runnable.
        const runnable = actionRobotTypesCompatible(action.robotType, robotType)
        return {
          key,
          targetId: action.id,
          name: action.name || key,
          robotType: actionListRobotLabel(action.robotType) || t('common.unknown'),
          selected: action.id !== '' && action.id === selectedId,
          frames: action.frameCount === null ? t('common.unknown') : String(action.frameCount),
          duration: action.durationS === null ? t('common.unknown') : `${action.durationS.toFixed(1)}s`,
          createdAt: actionDateTimeText(action.createdAt),
          runnable,
          runnableLabel: t(runnable ? 'activity.actions.runnable' : 'activity.actions.incompatible'),
          playbackDisabledReason: runnable ? '' : t('activity.actions.playbackRobotMismatch'),
          playingActive: machineState === 'playing_back' && isAtWork(action),
        }
      })
  )
}
