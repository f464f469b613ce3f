import { type TranslationKey, useT } from '../i18n'
import { type ActiveTaskStopResult, useActiveTaskNavigationGuard } from './activeTaskNavigation'
import { useQuitGuard } from './useQuitGuard'

interface HeldScreen {
  /** Whether leaving this screen would leave the arms without their stop. */
  held: boolean
  task: Extract<TranslationKey, `navigationGuard.task.${string}`>
  /** Null when the window may close although the screen is held: nothing moves yet. */
  quitReason: string | null
  bodyKey?: 'navigationGuard.body' | 'navigationGuard.bodyService'
  stop: () => Promise<ActiveTaskStopResult>
}

/** Keeps the operator on the screen, and the window open, while a task has the arms. */
export function useHeldScreen({ held, task, quitReason, bodyKey, stop }: HeldScreen): void {
  const t = useT()
  useActiveTaskNavigationGuard({ active: held, reason: t(task), bodyKey, stop })
  useQuitGuard(held ? quitReason : null)
}
