import { useState } from 'react'
import { api } from '../../../shared/api'
import { useResource } from '../../../shared/hooks/useResource'
import { readCameraScan } from './cameraBindings'

const NOT_SCANNED = { cameras: [] }

/** Looks for cameras once the operator has come to them, and again when he asks; looking takes their pictures. */
export function useCameraScan(wanted: boolean) {
  const [enabled, setEnabled] = useState(wanted)
  if (wanted && !enabled) setEnabled(true)
  const { status, data, error, reload } = useResource(
    async () => (enabled ? api.getCameras() : NOT_SCANNED),
    [enabled],
    { rereads: false },
  )
  return { answer: data, scan: readCameraScan(data), loading: enabled && status === 'loading', error, reload }
}
