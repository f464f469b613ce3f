/*
 * Lays out the whole camera step: heading with rescan and guide buttons, notices, the layout
 * drawing, one card for each place and the footer. It holds no state and decides little; places,
 * reasons and callbacks come from the caller. The drawing and the cards are fed from the same
 * `places`, so the numbers and bound marks depend on the order of that array.
 */
import { Camera, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CameraLayoutGuide } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { CameraLayoutDrawing } from '../drawings/SceneDrawings'
import { DeviceStepFooter } from '../steps/DeviceStepFooter'
import { DeviceStepHeading } from '../steps/DeviceStepHeading'
import type { CameraPlace } from './cameraStepViewModel'
import { DeviceCameraPlace, type DeviceCameraPlaceActions } from './DeviceCameraPlace'

interface DeviceCameraSectionProps {
  family: DeviceGuideFamily
  layout: CameraLayoutGuide
  /**
   * Expected as front first and secondary second. The position gives the number on the card, index
   * 0 becoming 1, and tells the drawing which camera is which.
   */
  places: CameraPlace[]
  scanning: boolean
  /**
   * Locks the camera controls and the skip link. Back and the primary button do not look at it;
   * the primary button is governed by `blockedReason`, so work that must hold the user here has to
   * be put there as well.
   */
  busy: boolean
  /**
   * Empty when there is nothing to report; the notice is then not drawn.
   */
  errorMessage: string
  /** A bound camera is not plugged in. */
  disconnected: boolean
  /** The setup ends with this step. */
  finishes: boolean
  /** Empty when the step can be left. */
  blockedReason: string
  footerAccessory: ReactNode
  /**
   * The whole object is passed on to each `DeviceCameraPlace`, which uses only its own part of it.
   */
  actions: DeviceCameraPlaceActions & {
    onBack: () => void
    onOpenGuide: () => void
    onRescan: () => void
    onContinue: () => void
    /** Absent in projects that cannot do without cameras. */
    onSkip?: () => void
  }
}

export function DeviceCameraSection({
  family,
  layout,
  places,
  scanning,
  busy,
  errorMessage,
  disconnected,
  finishes,
  blockedReason,
  footerAccessory,
  actions,
}: DeviceCameraSectionProps) {
  const t = useT()
  // A camera counts as bound in the drawing only if it is also present. With the front camera
  // plugged in and the secondary one missing this gives true and false. The drawing takes both
  // values as defined, so fewer than two places would break that assumption.
  const [front, secondary] = places.map(({ boundTo, missing }) => boundTo !== '' && !missing)
  return (
    <>
      <section className="device-step">
        <DeviceStepHeading title={t('device.camera.scannedTitle')} hint={t('device.camera.hint')}>
          <Button
            variant="secondary"
            icon={<RefreshCw aria-hidden />}
            busy={scanning}
            disabled={busy}
            onClick={actions.onRescan}
          >
            {t('device.ports.reScan')}
          </Button>
          <Button variant="secondary" icon={<Camera aria-hidden />} disabled={busy} onClick={actions.onOpenGuide}>
            {t('device.camera.openGuide')}
          </Button>
        </DeviceStepHeading>
        {errorMessage && <Notice tone="bad">{errorMessage}</Notice>}
        {disconnected && <Notice tone="warning">{t('device.camera.disconnectedHint')}</Notice>}
        <div className="device-cameras">
          <figure className="device-cameras__layout">
            <CameraLayoutDrawing family={family} layout={layout} bound={{ front: front!, secondary: secondary! }} />
            <figcaption>
              {t(layout === 'front_wrist' ? 'device.camera.layoutFrontWrist' : 'device.camera.layoutFrontSide')}
            </figcaption>
          </figure>
          {places.map((place, index) => (
            <DeviceCameraPlace
              key={place.role}
              place={place}
              number={index + 1}
              scanning={scanning}
              busy={busy}
              actions={actions}
            />
          ))}
        </div>
      </section>
      <DeviceStepFooter
        backAction={{ label: t('common.back'), onClick: actions.onBack }}
        leadingAccessory={footerAccessory}
        secondary={
          actions.onSkip && (
            <button type="button" className="device-link" disabled={busy} onClick={actions.onSkip}>
              {t('device.camera.skip')}
            </button>
          )
        }
        blockedReason={blockedReason}
        primaryAction={{
          label: t(finishes ? 'device.camera.continueComplete' : 'device.model.nextShort'),
          onClick: actions.onContinue,
          disabled: blockedReason !== '',
          title: blockedReason || undefined,
        }}
      />
    </>
  )
}
