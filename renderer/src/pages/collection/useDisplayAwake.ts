import { useEffect } from 'react'

/** Keeps the display on while a recording may have the arms. */
export function useDisplayAwake(held: boolean) {
  useEffect(() => {
    // Also when nothing holds: a page that was lost during a recording has left the display awake.
    void window.webui?.setRecordingKeepAwake?.(held)
    return () => void (held && window.webui?.setRecordingKeepAwake?.(false))
  }, [held])
}
