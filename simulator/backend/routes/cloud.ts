/*
 * Plays the cloud account service's device sign-in: a client starts a flow, the operator approves
 * or denies its code on a web page, and the client polls until the outcome shows. Both sides meet
 * in world.deviceFlows, and an approval also sets world.signedInAt, which the session check and
 * the signedIn guard read. No timers run: whether a flow or session has expired is worked out from
 * the call's time at each request.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type { Call, Operation, Route } from '../http/operation'
import { approvalPage } from '../pages/approval'
import { BackendError } from '../world/backend-error'
import { ERROR_CODES } from '../world/error-codes'
import type { DeviceFlow, World } from '../world/world'

export const cloudRoutes: Route[] = [
  ['GET', '/api/cloud/auth/me', getSession],
  ['POST', '/api/cloud/auth/device/start', startDeviceFlow],
  ['GET', '/api/cloud/auth/device/{flowId}', getDeviceFlow],
  ['POST', '/api/cloud/auth/logout', logOut],
  // The account service's own pages, which the operator opens in a browser.
  ['GET', '/simulated-user-center/device', () => approvalPage],
  ['POST', '/simulated-user-center/device/{userCode}/approve', (call) => decide(call, 'approved')],
  ['POST', '/simulated-user-center/device/{userCode}/deny', (call) => decide(call, 'denied')],
]

const FLOW_LIFETIME_MS = 10 * 60 * 1000
const SESSION_LIFETIME_MS = 30 * 24 * 3600 * 1000
const CODE_LETTERS = 'BCDFGHJKLMNPQRSTVWXZ'

/** Lets an operation through only while the operator is signed in to the cloud. */
export function signedIn(operation: Operation): Operation {
  // The session is checked at each request, not when a route table wraps its operation at load
  // time, so signing in or out takes effect on the next call.
  return (call) => {
    if (!hasSession(call.world, call.now)) {
      throw new BackendError('cloud.auth.required', 'Sign in to your Vantorel cloud account first.')
    }
    return operation(call)
  }
}

/**
 * The end is exclusive: exactly 30 days after signing in, the session is over.
 */
export function hasSession({ signedInAt }: World, now: number) {
  return signedInAt !== null && now < signedInAt + SESSION_LIFETIME_MS
}

function user({ account }: World) {
  return { id: 'user_simulated', email: account.email, name: account.username, displayName: account.username }
}

function getSession({ world, now }: Call) {
  if (!hasSession(world, now)) return { authenticated: false, user: null }
  const expires = new Date(world.signedInAt! + SESSION_LIFETIME_MS).toISOString()
  return { authenticated: true, user: user(world), account: world.account.email, access_expires_at: expires }
}

function startDeviceFlow({ world, now, origin }: Call) {
  // Letters are drawn independently and may repeat. Eight such as BCDFGHJK become the code
  // BCDF-GHJK.
  const letters = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('')
  const flow: DeviceFlow = {
    flow_id: `flow_${randomUUID()}`,
    user_code: `${letters.slice(0, 4)}-${letters.slice(4)}`,
    started_at: now,
    decision: null,
  }
  // Starting a flow also drops decided and expired ones, so polling one of those afterwards
  // answers invalid_grant instead of its outcome. Flows still open are kept side by side.
  world.deviceFlows = [...world.deviceFlows.filter((known) => isOpen(known, now)), flow]
  return flowRecord(world, flow, now, origin)
}

function getDeviceFlow({ world, path, now, origin }: Call) {
  const flow = world.deviceFlows.find(({ flow_id }) => flow_id === path.flowId)
  if (!flow) throw new BackendError('cloud.auth.device.invalid_grant', 'This authorization request is unknown.')
  return flowRecord(world, flow, now, origin)
}

function isOpen(flow: DeviceFlow, now: number) {
  return flow.decision === null && now < flow.started_at + FLOW_LIFETIME_MS
}

function flowRecord(world: World, flow: DeviceFlow, now: number, origin: string) {
  const page = `${origin}/simulated-user-center/device`
  const record = {
    flow_id: flow.flow_id,
    user_code: flow.user_code,
    verification_uri: page,
    verification_uri_complete: `${page}?code=${flow.user_code}`,
    expires_at: new Date(flow.started_at + FLOW_LIFETIME_MS).toISOString(),
    poll_interval_seconds: 2,
  }
  if (isOpen(flow, now)) return { ...record, status: 'pending', error: null, user: null }
  // An approval is tested before expiry is considered, so a flow approved in time still reports
  // success after its ten minutes.
  if (flow.decision === 'approved') return { ...record, status: 'succeeded', error: null, user: user(world) }
  // Open and approved flows have returned by now, so a null decision can only mean that time ran
  // out.
  const status = flow.decision ?? 'expired'
  const name = `cloud.auth.device.${status}` as const
  const user_message = status === 'denied' ? 'You denied this request.' : 'This request expired.'
  const error = { code: ERROR_CODES[name], name, domain: 'cloud', user_message, retryable: true, context: {} }
  return { ...record, status, error, user: null }
}

/**
 * A flow takes one decision: isOpen turns false once it is set, so a second answer is refused.
 * Approving restarts the 30 days; denying leaves an existing session alone.
 */
function decide({ world, path, now }: Call, decision: 'approved' | 'denied') {
  const flow = world.deviceFlows.find(({ user_code }) => user_code === path.userCode)
  if (!flow || !isOpen(flow, now)) {
    throw new BackendError('cloud.auth.device.expired', 'This code is unknown or no longer valid. Start again.')
  }
  flow.decision = decision
  if (decision === 'approved') world.signedInAt = now
  return { decision }
}

function logOut({ world }: Call) {
  world.signedInAt = null
  return {}
}
