import { useEffect } from 'react'
import { api } from '../api'

let holders = 0
let pendingRelease: ReturnType<typeof setTimeout> | undefined

/**
 * Counts the caller, while enabled, as a user of the cameras' idle preview. When the last user lets go, the backend is
 * told, so that a recording or a run can open the cameras.
 */
export function useIdleCameraPreviewRelease(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return
    holders++
    clearTimeout(pendingRelease)
    return () => {
      holders--
      if (holders > 0) return
      // A screen that replaces this one takes the preview over within the same turn.
      pendingRelease = setTimeout(() => {
        // A lost release costs nothing: whoever opens the cameras next asks for them again.
        api.releaseSetupCameraPreview().catch(() => {})
      })
    }
  }, [enabled])
}
