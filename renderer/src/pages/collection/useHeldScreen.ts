import { useEffect } from 'react'
import { useActiveTaskNavigationGuard } from '../../shared/activeTaskNavigation'
import { useT } from '../../shared/i18n'
import type { RecordingWork } from './useRecordingWork'

/** Keeps operator, window and display where they are, as long as a recording may have the arms. */
export function useHeldScreen({ activeId, starting, stopAndWait }: RecordingWork) {
  const t = useT()
  const held = starting || activeId !== ''
  useActiveTaskNavigationGuard({ active: held, reason: t('navigationGuard.task.collection'), stop: stopAndWait })

  useEffect(() => {
    void window.webui?.setRecordingKeepAwake?.(held)
    void window.webui?.setQuitGuard?.({ active: held, reason: held ? 'recording' : null })
    if (!held) return
    const veto = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', veto)
    return () => {
      window.removeEventListener('beforeunload', veto)
      void window.webui?.setRecordingKeepAwake?.(false)
      void window.webui?.setQuitGuard?.({ active: false, reason: null })
    }
  }, [held])
}
