/*
 * Dialog that explains the two camera layouts and lets the user pick one. It keeps no state: the
 * chosen layout comes in as a prop, a radio button reports a new choice through `onSelectLayout`,
 * and `onApply` is called separately from the footer. While busy, the choices are locked and the
 * dialog cannot be dismissed.
 */
import type { CameraLayoutGuide } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { GuidedFlowModal } from '../../../shared/kit/guidedFlow'
import { CameraLayoutDrawing } from '../drawings/SceneDrawings'

/**
 * Each id is at once the React key, the layout handed to the drawing and the value reported on
 * selection, so it has to be a valid `CameraLayoutGuide`. The array order is the order on screen.
 */
const LAYOUTS = [
  {
    id: 'front_wrist',
    label: 'device.camera.layoutFrontWristLabel',
    title: 'device.camera.layoutFrontWristTitle',
    point: 'device.camera.layoutGripperPoint',
  },
  {
    id: 'front_side',
    label: 'device.camera.layoutFrontSideLabel',
    title: 'device.camera.layoutFrontSideTitle',
    point: 'device.camera.layoutSidePoint',
  },
] as const

interface DeviceCameraLayoutGuideModalProps {
  family: DeviceGuideFamily
  /**
   * The layout marked at the moment, which may differ from `previousLayout` until it is applied.
   * Its radio button also gets the autofocus mark.
   */
  layout: CameraLayoutGuide
  /** What the saved setup uses. */
  previousLayout: CameraLayoutGuide | null
  busy: boolean
  onClose: () => void
  /**
   * Called by the footer's secondary button, apart from `onClose`, so the caller can tell hiding
   * the guide from merely closing it.
   */
  onHide: () => void
  onSelectLayout: (layout: CameraLayoutGuide) => void
  onApply: () => void
}

export function DeviceCameraLayoutGuideModal({
  family,
  layout,
  previousLayout,
  busy,
  onClose,
  onHide,
  onSelectLayout,
  onApply,
}: DeviceCameraLayoutGuideModalProps) {
  const t = useT()
  // Stays undefined when no layout is saved, and the line about the previous layout is then left
  // out.
  const previous = LAYOUTS.find(({ id }) => id === previousLayout)
  return (
    <GuidedFlowModal
      className="camera-guide"
      size="wide"
      title={
        <>
          {t('device.camera.guideHeading')} <small>{t('device.camera.guideTagline')}</small>
        </>
      }
      hint={t('device.camera.guideDescription')}
      onClose={onClose}
      dismissible={!busy}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={onHide}>
            {t('device.camera.hideGuide')}
          </Button>
          <span>{t('device.camera.layoutPrompt')}</span>
          <Button variant="primary" busy={busy} onClick={onApply}>
            {t('device.camera.useLayout')}
          </Button>
        </>
      }
    >
      {previous && (
        <p>
          {t('device.camera.previousLayout')} <strong>{t(previous.title)}</strong>
        </p>
      )}
      <fieldset className="camera-guide__layouts" disabled={busy}>
        <legend>{t('device.camera.guideTitle')}</legend>
        {LAYOUTS.map(({ id, label, title, point }) => (
          <label key={id}>
            <CameraLayoutDrawing family={family} layout={id} bound={{ front: false, secondary: false }} />
            <span>
              <input
                type="radio"
                name="camera-layout"
                checked={id === layout}
                data-autofocus={id === layout || undefined}
                onChange={() => onSelectLayout(id)}
              />
              <strong>
                {t(label)} · {t(title)}
              </strong>
            </span>
            <ul>
              <li>{t('device.camera.layoutTopDownPoint')}</li>
              <li>{t(point)}</li>
            </ul>
          </label>
        ))}
      </fieldset>
    </GuidedFlowModal>
  )
}
