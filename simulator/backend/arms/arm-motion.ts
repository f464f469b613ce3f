import type { Task, World } from '../world/world'
import { isArmsWork } from './arms-work'

/** In these the arm waits for a hand, a file or a policy. */
const STILL = /^rest|prepar|starting|loading|creating|uploading|importing|saving|finalizing|waiting|stopping/

/** How long the arm has been moved up to now; the cameras show just that. */
export const armMovedMs = (world: World, now: number) => world.tasks.reduce((sum, task) => sum + movedMs(task, now), 0)

function movedMs(task: Task, now: number) {
  if (task.kind === 'remoteSession') {
    const { drivenMs, drivingSince } = (task as Task<'remoteSession'>).data
    return drivenMs + (drivingSince === null ? 0 : now - drivingSince)
  }
  if (!isArmsWork(task)) return 0
  const end = Math.min(now, task.stopRequestedAt ?? now)
  return task.phases.reduce((sum, { name, endsAt }, index) => {
    const start = task.phases[index - 1]?.endsAt ?? task.startedAt
    return sum + (STILL.test(name) ? 0 : Math.max(0, Math.min(end, endsAt) - start))
  }, 0)
}
