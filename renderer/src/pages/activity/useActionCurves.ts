import { useCallback, useEffect, useRef, useState } from 'react'
import { api } from '../../shared/api'
import type { ActionRuntime } from '../../shared/arms/actionRuntime'
import { useResource } from '../../shared/hooks/useResource'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import type { RecordedAction } from './actionRecord'
import { type ActionTrajectory, readTrajectory } from './actionTrajectory'

/** The curves that grow while the arm moves. */
interface LiveCurves {
  jobId: string
  actionId: string
  trajectory: ActionTrajectory
}

/** The joint curves of the chosen action, and of what the arm records now. */
export function useActionCurves(actions: readonly RecordedAction[], runtime: ActionRuntime | null) {
  const [selectedId, setSelectedId] = useState('')
  const selected = actions.find(({ id }) => id && id === selectedId) ?? null
  const hasFrames = (selected?.frameCount ?? 0) > 0
  const recorded = useResource(
    async () => (hasFrames ? readTrajectory(await api.getActionTrajectory(selectedId)) : null),
    [selectedId, hasFrames],
  )

  const [live, setLive] = useState<LiveCurves | null>(null)
  const { id: jobId = '', actionId = '' } = runtime?.job ?? {}
  const state = runtime?.machineState
  const isWatched = state === 'recording' || (state === 'playing_back' && actionId === selectedId)
  const watched = useRef({ jobId: '', actionId: '' })
  useEffect(() => {
    watched.current = { jobId: isWatched ? jobId : '', actionId }
  })
  const observe = useCallback(async () => {
    const { jobId, actionId } = watched.current
    // A read that fails leaves the last curves in place.
    const trajectory = readTrajectory(await api.getActionTrajectory(actionId, { live: true }).catch(() => null))
    if (trajectory && watched.current.jobId === jobId) setLive({ jobId, actionId, trajectory })
  }, [])
  useSilentObservation(isWatched && jobId !== '' && actionId !== '', 500, observe)

  function choose(id: string) {
    setSelectedId(id)
    // What the last playback has left gives way to the whole motion.
    setLive((current) => (current?.jobId === watched.current.jobId ? current : null))
  }

  return {
    selected,
    choose,
    close: () => choose(''),
    /** Null until they are read, and when there are none. */
    selectedCurves:
      live && live.actionId === selectedId ? live.trajectory : recorded.status === 'ready' ? recorded.data : null,
    /** Why the chosen curves are not there; else empty. */
    error: recorded.error,
    reload: recorded.reload,
    recordingCurves: live && live.jobId === jobId ? live.trajectory : null,
  }
}
