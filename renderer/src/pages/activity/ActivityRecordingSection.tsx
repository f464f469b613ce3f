/*
 * Shows a recording while it grows: the state and name, the time and frames reached, and a compact
 * chart. The figures and the chart come from the same trajectory, so they belong to the same
 * moment.
 */
import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ActivityActionChartSection } from './ActivityActionChartSection'
import type { ActionTrajectory } from './actionTrajectory'

interface ActivityRecordingSectionProps {
  name: string
  /** What the arm does with it now. */
  state: string
  trajectory: ActionTrajectory | null
}

/** What has been recorded so far. */
export function ActivityRecordingSection({ name, state, trajectory }: ActivityRecordingSectionProps) {
  const t = useT()
  // The time of the last sample, not a difference from the first: 12.34 shows as "12.3s". A
  // missing trajectory and one without samples both give undefined here, which shows as unknown.
  const lastTime = trajectory?.timestamps.at(-1)
  return (
    <PanelCard className="activity-recording">
      <div className="activity-recording__figures">
        <p role="status">
          <span>{state}</span>
          <strong>{name}</strong>
        </p>
        <strong className="activity-recording__duration">
          {lastTime === undefined ? t('common.unknown') : `${lastTime.toFixed(1)}s`}
        </strong>
        <span>{trajectory ? t('activity.actions.frames', { count: trajectory.frameCount }) : t('common.unknown')}</span>
      </div>
      <ActivityActionChartSection trajectory={trajectory} compact />
    </PanelCard>
  )
}
