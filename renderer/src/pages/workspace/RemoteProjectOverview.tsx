/*
 * Composes the remote teleoperation view of the workspace from four cards. The setup record is
 * turned into readiness steps, while one `useRemoteOverview` result feeds the other three cards,
 * so they speak of the same state.
 */
import { useT } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { RemoteCurrentSessionCard } from './RemoteCurrentSessionCard'
import { RemoteReadinessCard } from './RemoteReadinessCard'
import { RemoteRecentSessionsCard } from './RemoteRecentSessionsCard'
import { RemoteServiceOverviewCard } from './RemoteServiceOverviewCard'
import { buildRecentSessionRow } from './remoteOverviewViewModel'
import { remoteReadinessSteps } from './remoteReadinessSteps'
import { useRemoteOverview } from './useRemoteOverview'

/** Whether the arm is ready for somebody far away, whether he may come in, and whether he is there. */
export function RemoteProjectOverview({ setup }: { setup: JsonObject }) {
  const t = useT()
  const overview = useRemoteOverview()
  const steps = remoteReadinessSteps(setup, t)
  // Exactly one of the first two cards gets the primary button: readiness while a step is undone,
  // the service once all are done.
  const isReady = steps.every(({ done }) => done)
  return (
    <>
      <RemoteReadinessCard steps={steps} isNextStep={!isReady} />
      <RemoteServiceOverviewCard overview={overview} isNextStep={isReady} />
      <RemoteCurrentSessionCard overview={overview} />
      <RemoteRecentSessionsCard
        rows={overview.recent?.map((session) => buildRecentSessionRow(session, t)) ?? null}
        error={overview.recordsError}
        onRetry={overview.rereadRecords}
      />
    </>
  )
}
