/*
 * Shows the product's camera tiles on a page of their own, with the backend and the way of
 * transport taken from the address. The address is read once on loading; the backend is then put
 * on `window` before the first render. Two buttons drive the rest: one asks for new pictures, the
 * other removes or restores the first grid.
 */
import { VideoOff } from 'lucide-react'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '../../renderer/src/styles/tokens.css'
import '../../renderer/src/styles/base.css'
import '../../renderer/src/styles/components.css'
import './kit.css'
import { api } from '../../renderer/src/shared/api'
import { CameraPreviewGrid, type CameraPreviewItem } from '../../renderer/src/shared/camera/CameraPreview'
import { useIdleCameraPreviewRelease } from '../../renderer/src/shared/camera/useIdleCameraPreviewRelease'
import { setLanguage, useT } from '../../renderer/src/shared/i18n'
import { Button } from '../../renderer/src/shared/kit/Button'

const query = new URLSearchParams(location.search)

/** Camera tiles on a backend: `?backend=https://127.0.0.1:18100&transport=webrtc`. */
function CameraTiles() {
  const t = useT()
  // Goes into both the reset key and the stream addresses, so one press of Refresh renews the
  // tiles for either transport.
  const [revision, setRevision] = useState(0)
  const [open, setOpen] = useState(true)
  // Is told when the live tiles are closed; the camera test expects exactly one release request
  // after that.
  useIdleCameraPreviewRelease(open)

  const startup = { title: t('preview.startup.connectingTitle'), description: t('preview.startup.connectingBody') }
  // Any transport other than 'webrtc', or none at all, falls back to 'mjpeg'.
  const common = {
    width: 640,
    height: 480,
    resetKey: revision,
    transport: query.get('transport') === 'webrtc' ? 'webrtc' : 'mjpeg',
    startup,
    placeholder: (
      <>
        <VideoOff aria-hidden />
        {t('run.preview.disabled')}
      </>
    ),
  } satisfies Partial<CameraPreviewItem>
  const front: CameraPreviewItem = {
    ...common,
    key: 'front',
    role: 'front',
    src: api.getCollectionCameraPreviewStreamUrl('front', revision),
    alt: 'Front camera',
    label: 'Front',
  }
  const side: CameraPreviewItem = {
    ...common,
    key: 'secondary',
    role: 'secondary',
    src: api.getCollectionCameraPreviewStreamUrl('secondary', revision),
    alt: 'Side camera',
    label: 'Side',
  }

  // The live grid has to come first, because the camera test reads the first grid on the page. The
  // second one stays when the first is closed, and shows among others a front tile that is
  // switched off.
  return (
    <main className="kit">
      <div className="kit__row">
        <Button variant="secondary" onClick={() => setRevision(revision + 1)}>
          Refresh
        </Button>
        <Button variant="secondary" onClick={() => setOpen(!open)}>
          {open ? 'Close' : 'Open'}
        </Button>
      </div>
      {open && <CameraPreviewGrid cameras={[front, side]} />}
      <CameraPreviewGrid
        layout="side-by-side"
        cameras={[
          { ...front, startup: { ...startup, active: true }, enabled: false },
          { ...side, src: '' },
        ]}
      />
    </main>
  )
}

// Has to come before the render below, which already builds the stream addresses.
Object.assign(window, { webui: { backendBaseUrl: query.get('backend') } })
// The camera test compares English messages such as 'No picture'.
setLanguage('en')
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <CameraTiles />
  </StrictMode>,
)
