import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError, api, describeApiErrorNotice, type ErrorNoticeData } from '../../../shared/api'
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import { followerServoTable } from '../../../shared/device/servoTables'
import { setupLeaderType, setupRobotType } from '../../../shared/device/setup'
import { asRecord, type JsonObject, num } from '../../../shared/records/record'

export type DeviceServoChipState = 'idle' | 'loading' | 'ok' | 'fault'

export interface DeviceServoChip {
  id: number
  name: string
  state: DeviceServoChipState
}

type ServoStates = Readonly<Record<number, DeviceServoChipState>>
type ArmStates = Record<DevicePortBindingRole, ServoStates>

const robotTypeOf = (setup: JsonObject, role: DevicePortBindingRole) =>
  role === 'leader' ? setupLeaderType(setup) : setupRobotType(setup)

/**
 * Asks every servo of an arm whether it answers, one after the other. `possible` is false while something else has the
 * arms, or the operator has turned to something else: a check that went on would call a healthy arm faulty.
 * `onUnreachable` is told when there was no way to the arm itself.
 */
export function useServoCheck(setup: JsonObject, possible: boolean, onUnreachable: () => void) {
  const [activeRole, setActiveRole] = useState<DevicePortBindingRole | null>(null)
  const [askedRoles, setAskedRoles] = useState<readonly DevicePortBindingRole[]>([])
  const [failures, setFailures] = useState<{ [Role in DevicePortBindingRole]?: ErrorNoticeData }>({})
  const [shown, setShown] = useState(() => ({ setup, arms: savedVerdicts(setup) }))
  // The mark of the check that runs: a later one has its own, so that no late reply belongs to it.
  const running = useRef<AbortController | null>(null)

  useEffect(() => () => running.current?.abort(), [])
  const giveWay = useEffectEvent(stopServoCheck)
  useEffect(() => {
    if (!possible) giveWay()
  }, [possible])

  // What a running check has found stays, whatever is saved meanwhile.
  if (shown.setup !== setup) setShown({ setup, arms: activeRole ? shown.arms : savedVerdicts(setup) })

  const mark = (role: DevicePortBindingRole, change: (states: ServoStates) => ServoStates) =>
    setShown(({ setup, arms }) => ({ setup, arms: { ...arms, [role]: change(arms[role]) } }))

  async function runServoCheck(role: DevicePortBindingRole) {
    const servos = followerServoTable(robotTypeOf(setup, role))
    if (!servos || running.current || !possible) return
    const check = new AbortController()
    running.current = check
    forgetFailures()
    setActiveRole(role)
    setAskedRoles((roles) => [...roles, role])
    mark(role, () => Object.fromEntries(servos.map(({ id }) => [id, 'loading'])))

    const verdict = []
    let failure: unknown
    for (const servo of servos) {
      const reply = await api.pingServo(role, servo.id).catch((error: unknown) => {
        failure = error
      })
      if (check.signal.aborted) return
      if (failure && wasNotAsked(failure)) {
        setFailures({ [role]: describeApiErrorNotice(failure) })
        stopServoCheck()
        return
      }
      const responded = asRecord(reply).responded === true
      verdict.push({ ...servo, responded })
      mark(role, (states) => ({ ...states, [servo.id]: responded ? 'ok' : 'fault' }))
    }
    if (failure) {
      setFailures({ [role]: describeApiErrorNotice(failure) })
      onUnreachable()
    }
    // Also after a failure: an earlier "ready" must not come back for an arm that could not be reached.
    await api
      .persistServoCheck(role, verdict)
      .catch((error) => console.warn('[device] the servo check could not be saved', error))
    if (!check.signal.aborted) end()
  }

  function stopServoCheck() {
    if (!running.current) return
    running.current.abort()
    // An earlier "ready" must not stand for the check that came to nothing.
    setShown(({ setup, arms }) => ({
      setup,
      arms: { leader: withoutUnasked(arms.leader), follower: withoutUnasked(arms.follower) },
    }))
    end()
  }

  function forgetFailures() {
    setFailures({})
  }

  function end() {
    running.current = null
    setActiveRole(null)
  }

  const chips = (role: DevicePortBindingRole) => buildServoChips(robotTypeOf(setup, role), shown.arms[role])

  return {
    activeRole,
    /** The arms that were asked here; what is known of others is of an earlier day. */
    askedRoles,
    /** Why the last check of an arm came to nothing. */
    failures,
    forgetFailures,
    chips: { leader: chips('leader'), follower: chips('follower') },
    runServoCheck,
    stopServoCheck,
  }
}

export function buildServoChips(robotType: string, states: ServoStates): DeviceServoChip[] {
  return (followerServoTable(robotType) ?? []).map(({ id, name }) => ({ id, name, state: states[id] ?? 'idle' }))
}

const BUSY_CODES: readonly unknown[] = [2002, 2004, 2005, 2202, 4007]

/** Whether the question was refused, or got lost, before any servo heard it. */
function wasNotAsked(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return error.status === null || error.status === 409 || BUSY_CODES.includes(error.code)
}

const withoutUnasked = (states: ServoStates): ServoStates =>
  Object.fromEntries(Object.entries(states).filter(([, state]) => state !== 'loading'))

function savedVerdicts({ leader_servo_check, follower_servo_check }: JsonObject): ArmStates {
  return { leader: savedStates(leader_servo_check), follower: savedStates(follower_servo_check) }
}

function savedStates(check: unknown): ServoStates {
  const { servos } = asRecord(check)
  const entries = Array.isArray(servos) ? servos.map(asRecord) : []
  return Object.fromEntries(entries.map(({ id, responded }) => [num(id, -1), responded === true ? 'ok' : 'fault']))
}

/** The word on a whole arm. Only one whose every servo has answered is ready. */
export function servoVerdict(chips: readonly DeviceServoChip[]): 'ok' | 'fault' | null {
  const states = chips.map(({ state }) => state)
  if (states.includes('loading')) return null
  if (states.includes('fault')) return 'fault'
  return states.length > 0 && states.every((state) => state === 'ok') ? 'ok' : null
}
