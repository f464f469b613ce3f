export const JOINTS = ['shoulder_pan', 'shoulder_lift', 'elbow_flex', 'wrist_flex', 'wrist_roll', 'gripper']

/** Degrees, the gripper in percent. What a hand guides an arm through when it moves something from here to there. */
const HOME = [0, -92, 88, 62, 0, 4]
const ABOVE = [0, -18, 24, 74, 0, 58]
const DOWN = [0, 22, 6, 66, 0, 58]
const CLOSED = 16

export const SAMPLES_A_SECOND = 10
/** The finest step that a servo tells. */
const TICK = 360 / 4096

export interface Motion {
  timestamps_s: number[]
  series: { name: string; values: number[] }[]
}

/** How a guided arm moves for so long: from place to place, now and then at rest. The same seed moves it the same way. */
export function guidedMotion(seed: string, seconds: number): Motion {
  const random = randomFrom(seed)
  const length = Math.floor(seconds * SAMPLES_A_SECOND)
  const poses: number[][] = []
  let pose = HOME
  while (poses.length < length) {
    for (const next of carry(random)) {
      // Nobody guides an arm faster than this, nor one joint after the other.
      const farthest = Math.max(...next.map((angle, joint) => Math.abs(angle - pose[joint]!)))
      const steps = Math.ceil(SAMPLES_A_SECOND * (0.4 + farthest / 70 + 0.4 * random()))
      for (let step = 1; step <= steps; step++) {
        const part = smooth(step / steps)
        poses.push(next.map((angle, joint) => pose[joint]! + (angle - pose[joint]!) * part + (random() - 0.5) * TICK))
      }
      pose = next
    }
  }
  return {
    timestamps_s: Array.from({ length }, (_, sample) => sample / SAMPLES_A_SECOND),
    series: JOINTS.map((name, joint) => ({
      name,
      values: poses.slice(0, length).map((angles) => Math.round(Math.round(angles[joint]! / TICK) * TICK * 100) / 100),
    })),
  }
}

/** Picks something up at one place, puts it down at another and returns. */
function carry(random: () => number) {
  const at = (pose: number[], pan: number, roll: number, gripper = pose[5]!) => [
    ...[pose[0]! + pan, pose[1]!, pose[2]!, pose[3]!, pose[4]! + roll, gripper],
  ]
  const [from, to, roll] = [-50 + 35 * random(), 15 + 40 * random(), -30 + 60 * random()]
  return [
    at(ABOVE, from, roll),
    at(DOWN, from, roll),
    at(DOWN, from, roll, CLOSED),
    at(ABOVE, from, roll, CLOSED),
    at(ABOVE, to, 0, CLOSED),
    at(DOWN, to, 0, CLOSED),
    at(DOWN, to, 0),
    at(ABOVE, to, 0),
    HOME,
  ]
}

/** From 0 to 1 without a jerk at either end. */
const smooth = (part: number) => part ** 3 * (10 - 15 * part + 6 * part ** 2)

function randomFrom(seed: string) {
  let state = 2166136261
  for (const letter of seed) state = Math.imul(state ^ letter.charCodeAt(0), 16777619)
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}
