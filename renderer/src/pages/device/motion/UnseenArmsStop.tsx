/*
 * Offers one stop button that works without knowing which task moves the arms. A press tries to
 * stop the four kinds of work at the same time and lists what was really stopped. Meanwhile a
 * repeated look asks the backend whether something has the arms and, if so, tells the parent
 * through onArmsAtWork.
 */
import { useCallback, useState } from 'react'
import { api } from '../../../shared/api'
import { insistOnStop } from '../../../shared/arms/armStop'
import { askWhatHasArms, DEVICE_QUESTIONS, deviceHasArms } from '../../../shared/arms/armsQuestion'
import {
  CALIBRATION,
  GRAVITY_COMPENSATION,
  SESSION_ZERO,
  TELEOP_TEST,
  taskIsEnding,
  taskRecord,
} from '../../../shared/arms/deviceTasks'
import { isDampedHoldRuntime } from '../../../shared/arms/hardwareSafety'
import { StopButton } from '../../../shared/arms/StopButton'
import { sessionZeroId, sessionZeroIsTerminal } from '../../../shared/device/workflowRecords'
import { useSilentObservation } from '../../../shared/hooks/useSilentObservation'
import { useT } from '../../../shared/i18n'
import { asRecord } from '../../../shared/records/record'

/**
 * Each entry wraps the answer of its own look in the shape that deviceHasArms reads. Where that
 * shape has a latest record, it is null: only active work counts here.
 */
const WORK = [
  {
    task: SESSION_ZERO,
    stop: stopActiveSessionZero,
    look: api.getActiveSessionZero,
    hasArms: (sessionZero: unknown) => deviceHasArms({ sessionZero }),
    stoppedKey: 'device.sessionZero.stopped',
  },
  {
    task: CALIBRATION,
    stop: api.stopActiveCalibration,
    look: api.getActiveCalibration,
    hasArms: (active: unknown) => deviceHasArms({ calibration: { active, latest: null } }),
    stoppedKey: 'device.stopCalibration.sent',
  },
  {
    task: TELEOP_TEST,
    stop: api.stopActiveMotionVerification,
    look: api.getMotionVerificationStatus,
    hasArms: (active: unknown) => deviceHasArms({ motion: { active, latest: null } }),
    stoppedKey: 'device.stopTeleop.sent',
  },
  {
    task: GRAVITY_COMPENSATION,
    stop: api.stopActiveGravityCompensation,
    look: api.getActiveGravityCompensation,
    hasArms: (gravityActive: unknown) => deviceHasArms({ gravityActive }),
    stoppedKey: 'device.gravity.stopped',
  },
] as const

/** The backend stops it by its name only. */
async function stopActiveSessionZero() {
  const session = await api.getActiveSessionZero()
  // Without an id, or when the session is terminal, no stop is sent and null is returned.
  return sessionZeroId(session) && !sessionZeroIsTerminal(session) ? api.stopSessionZero(sessionZeroId(session)) : null
}

interface UnseenArmsStopProps {
  /** Told as long as the backend says that something has the arms: the screen may show it now. */
  onArmsAtWork: () => unknown
}

/** Before the screen could read whether the arms move, whatever moves them can be stopped. */
export function UnseenArmsStop({ onArmsAtWork }: UnseenArmsStopProps) {
  const t = useT()
  // A count and not a flag, because presses can overlap: after two presses it is 2, and when the
  // first is done the remaining 1 still shows the button as stopping.
  const [underWay, setUnderWay] = useState(0)
  const [outcomes, setOutcomes] = useState<readonly string[]>([])

  const look = useCallback(
    async () => (await askWhatHasArms(DEVICE_QUESTIONS)).screen && onArmsAtWork(),
    [onArmsAtWork],
  )
  useSilentObservation(true, 1000, look)

  async function stop() {
    // Pressed again, it may find ended what the first press has stopped.
    if (underWay === 0) setOutcomes([])
    setUnderWay((count) => count + 1)
    // The stops go out together, so a task that answers late does not delay the stop of another.
    await Promise.all(
      WORK.map(async ({ task, stop, look, hasArms, stoppedKey }) => {
        // Looks afresh on each call. Work counts as ending when it no longer has the arms, or when
        // its record says that it is on its way out.
        async function isEnding() {
          const seen = await look()
          return !hasArms(seen) || taskIsEnding(task, taskRecord(task, seen))
        }
        const answer = await insistOnStop(`unseen ${stoppedKey}`, stop, isEnding)
        // Nothing was stopped for this task, so it adds no line of its own.
        if (answer === null || asRecord(answer).performed === false) return
        // At once: another stop may wait long for its answer.
        const outcome = t(isDampedHoldRuntime(taskRecord(task, answer)) ? 'status.dampedHold' : stoppedKey)
        // Built on the latest list, since several tasks can report while others are pending. Two
        // tasks that both end in a damped hold give the same text, which is listed once.
        setOutcomes((told) => (told.includes(outcome) ? told : [...told, outcome]))
      }),
    )
    setUnderWay((count) => count - 1)
    // Can only be said after the four answers are in. Outcomes already listed, also by an
    // overlapping press, are kept.
    setOutcomes((told) => (told.length > 0 ? told : [t('device.unseenStop.nothing')]))
  }

  return (
    <div className="unseen-arms">
      <StopButton label={t('run.stop')} stopping={underWay > 0} onStop={stop} />
      <strong role="status">{outcomes.join(' · ')}</strong>
    </div>
  )
}
