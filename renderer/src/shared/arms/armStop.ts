import { ApiError } from '../api'
import { t } from '../i18n'
import { type ActiveTaskStopResult, settleTaskStop } from './activeTaskNavigation'
import { isHardwareReleasedRuntime } from './hardwareSafety'

const STOP_ATTEMPTS = 4
/** A large arm may need some seconds to go home. */
const REST_LIMIT_MS = 20_000
const LOOK_INTERVAL_MS = 200
/** Where looks hang as well, an arm that may still move does not wait for them. */
const KNOW_LIMIT_MS = 1000

/**
 * Sends a stop, and sends it again when no answer comes, because one that got lost leaves the arm moving. Not when the
 * work is ending already: a repeated stop may be a harder one, or end the way home.
 *
 * Null when there was nothing left to stop; undefined when only the stop's effect was seen, not its answer.
 */
export async function insistOnStop<Answer>(
  send: () => Promise<Answer>,
  isEnding: () => Promise<boolean>,
): Promise<Answer | null | undefined> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await settleTaskStop(send)
    } catch (error) {
      const isKnownToEnd = await Promise.race([isEnding(), delay(KNOW_LIMIT_MS).then(() => false)])
      if (isKnownToEnd) return undefined
      const isUnanswered = error instanceof ApiError && error.status === null
      if (!isUnanswered || attempt === STOP_ATTEMPTS) throw error
    }
  }
}

/** Waits for what a stop comes to. `look` gives false as long as the arm may still move. */
export async function untilAtRest(
  look: () => ActiveTaskStopResult | Promise<ActiveTaskStopResult>,
): Promise<ActiveTaskStopResult> {
  const deadline = performance.now() + REST_LIMIT_MS
  for (;;) {
    const result = await look()
    if (result !== false || performance.now() > deadline) return result
    await delay(LOOK_INTERVAL_MS)
  }
}

/**
 * Lets go of an arm that holds itself, and fails unless the backend says that it did. When the answer is lost the release
 * may not be: `look` then reads how the task stands.
 */
export async function releaseArm(send: () => Promise<unknown>, look: () => Promise<unknown>): Promise<unknown> {
  try {
    const answer = await send()
    if (isHardwareReleasedRuntime(answer)) return answer
    throw new Error(t('navigationGuard.releaseFailed'))
  } catch (error) {
    const seen = await look().catch(() => null)
    if (isHardwareReleasedRuntime(seen)) return seen
    throw error
  }
}

const delay = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
