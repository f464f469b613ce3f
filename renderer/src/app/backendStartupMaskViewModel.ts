/*
 * Turns a start-up report into the finished texts and the progress figure of the mask, without
 * state or side effects. The report is first narrowed to a module count, a progress figure and a
 * stage, and the labels then take the most precise of these that is there. The caller supplies the
 * translator and its own count of seconds, which keeps the clock moving when reports stall.
 */
import type { BackendStartupStatus } from '../shared/desktop/desktop'
import type { Translator } from '../shared/i18n'

export interface BackendStartupMaskViewModel {
  brand: string
  title: string
  currentStage: string
  /** 0 to 100; null while nobody can tell. */
  progress: number | null
  progressLabel: string
  progressCopy: string
  elapsedCopy: string
  hint: string
}

/** `shownSeconds` is how long the operator has been looking at the mask. */
export function buildBackendStartupMaskViewModel(
  status: BackendStartupStatus,
  shownSeconds: number,
  t: Translator,
): BackendStartupMaskViewModel {
  const { phase, component, currentItem: current, totalItems: total } = status
  // All four values must be there and not zero, or the mask falls back to percentage or stage.
  // Item 3 of 17 gives "3 / 17".
  const items =
    phase === 'runtime-imports' && component && current && total
      ? { component: textOr(component, `desktop.backend.component.${component}`, t), current, total }
      : null
  // These two phases report fixed figures, which would stand still.
  const progress = phase === 'bootstrap' || phase === 'start-backend' ? null : status.progress
  const stage = items
    ? t('desktop.backend.maskLoadingComponent', { component: items.component })
    : phase
      ? textOr(phase, `desktop.backend.phase.${phase}`, t)
      : t('desktop.backend.maskWaitingActivity')
  // Only null leaves this empty, which lets the fallbacks below take over; a progress of 0 still
  // yields a text.
  const percentage = progress === null ? '' : t('desktop.backend.maskProgress', { progress: Math.round(progress) })
  return {
    brand: 'Vantorel Robotics',
    title: t('desktop.backend.maskTitle'),
    currentStage: stage,
    progress,
    progressLabel: items ? t('desktop.backend.maskModuleProgress', items) : percentage || stage,
    progressCopy: items
      ? t('desktop.backend.maskItemProgress', items)
      : percentage || t('desktop.backend.maskPreparing'),
    elapsedCopy: t('desktop.backend.maskElapsed', {
      elapsed: formatElapsed(Math.max(status.elapsedSeconds, Math.floor(shownSeconds))),
    }),
    hint: t('desktop.backend.maskHint'),
  }
}

/** "01:05", and "1:02:05" from an hour on. */
export function formatElapsed(seconds: number): string {
  // Negative input counts as 0, and fractions are cut, not rounded.
  const whole = Math.max(0, Math.trunc(seconds))
  const pad = (value: number) => String(value).padStart(2, '0')
  // For 3725 seconds: 1 hour, 62 % 60 = 2 minutes and 5 seconds, so "1:02:05". Hours are not
  // wrapped into days.
  const hours = Math.trunc(whole / 3600)
  const clock = `${pad(Math.trunc(whole / 60) % 60)}:${pad(whole % 60)}`
  return hours > 0 ? `${hours}:${clock}` : clock
}

/** The shell may know phases and components that have no text yet. */
function textOr(id: string, key: string, t: Translator): string {
  // Relies on the translator giving back the key itself when it has no text. The key is built at
  // run time, hence the cast.
  const text = t(key as `${string}.${string}`)
  return text === key ? id : text
}
