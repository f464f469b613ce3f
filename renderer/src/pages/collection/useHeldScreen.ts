import { useEffect } from 'react'
import { useActiveTaskNavigationGuard } from '../../shared/arms/activeTaskNavigation'
import { useQuitGuard } from '../../shared/arms/useQuitGuard'
import { useT } from '../../shared/i18n'
import type { RecordingWork } from './useRecordingWork'

/** Keeps operator, window and display where they are, as long as a recording may have the arms. */
export function useHeldScreen({ activeId, starting, stopAndWait }: RecordingWork) {
  const t = useT()
  const held = starting || activeId !== ''
  useActiveTaskNavigationGuard({ active: held, reason: t('navigationGuard.task.collection'), stop: stopAndWait })
  useQuitGuard(held ? 'recording' : null)

  useEffect(() => {
    // Also when nothing holds: a page that was lost during a recording has left the display awake.
    void window.webui?.setRecordingKeepAwake?.(held)
    return () => void (held && window.webui?.setRecordingKeepAwake?.(false))
  }, [held])
}
