import { useEffect, useState, useSyncExternalStore } from 'react'
import { api } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { settleTaskStop } from '../../shared/arms/activeTaskNavigation'
import { useLiveWork } from '../../shared/arms/useLiveWork'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { runId, runSupportsReconnect } from '../../shared/run'
import { createLiveRuns } from './liveRuns'
import { followRun } from './runChannel'
import type { StoppedRunMarks } from './useStoppedRuns'

const LOOK_MS = 2500
/** While it is open whether the arm moves at all. */
const URGENT_LOOK_MS = 500

/** Follows and commands a run. */
export function useRunWork(marks: StoppedRunMarks) {
  const t = useT()
  const [liveRuns] = useState(createLiveRuns)
  const channel = useSyncExternalStore(liveRuns.subscribe, liveRuns.channel)
  const work = useLiveWork({
    screen: 'run',
    records: liveRuns,
    idOf: runId,
    rememberAs: 'vantorel.robotics.run.active',
    sendStop: api.stopRun,
    sendRelease: api.confirmReleaseRun,
    onEnded: marks.remember,
  })
  const { state, activeId, starting } = work

  const urgent = state.records === null || starting
  // Also while nothing runs, since the arm can be set in motion from elsewhere; and beside a live channel, since one that
  // says nothing may belong to a backend that hangs.
  useSilentObservation(true, urgent ? URGENT_LOOK_MS : LOOK_MS, liveRuns.look)
  useEffect(() => (activeId ? followRun(activeId, liveRuns) : undefined), [liveRuns, activeId])

  /** Ends what is left of a run that no longer has the arm, such as its place in the cloud. */
  async function stopLeftover(id: string) {
    await writeOrSee(
      () => liveRuns.command(() => settleTaskStop(() => api.stopLeftoverRun(id))),
      async () => {
        await liveRuns.look()
        return !liveRuns.state().failure && !runSupportsReconnect(liveRuns.find(id))
      },
    )
    marks.remember(id)
    pushToast(t('run.alert.stop'))
  }

  return {
    ...work,
    /** What is wrong with the run's channel. */
    channelError: activeId ? channel.error : null,
    command: liveRuns.command,
    stopLeftover,
  }
}
