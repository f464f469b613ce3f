/*
 * Joins the camera step's hooks to its view. The binding workflow supplies the draft and the
 * saving, the scan supplies the cameras, and both are turned into two places on each render. Three
 * dialogs lie over the section: the layout guide, the question before skipping and the custom
 * mode. Only the custom mode's role and the pictures that failed to load are kept here.
 */
import { type ReactNode, useState } from 'react'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { ConfirmDialog } from '../../../shared/kit/ConfirmDialog'
import type { ProjectPurpose } from '../../../shared/project/project'
import type { JsonObject } from '../../../shared/records/record'
import type { CameraBindingRole } from '../steps/deviceBindingDraft'
import type { SetupStep } from '../steps/deviceSteps'
import type { SetupSaves } from '../steps/useSetupSaves'
import { cameraStepBlocker } from './cameraBindings'
import { buildCameraPlace } from './cameraStepViewModel'
import { DeviceCameraCustomModeModal } from './DeviceCameraCustomModeModal'
import { DeviceCameraLayoutGuideModal } from './DeviceCameraLayoutGuideModal'
import { DeviceCameraSection } from './DeviceCameraSection'
import { cameraModeForQuality } from './deviceCameraModes'
import { useCameraBindingWorkflow } from './useCameraBindingWorkflow'
import { useCameraLayoutGuide } from './useCameraLayoutGuide'
import type { useCameraScan } from './useCameraScan'
import { useCameraStepExit } from './useCameraStepExit'

interface DeviceCameraStepProps {
  action: AsyncAction
  saves: SetupSaves
  projectId: string
  purpose: ProjectPurpose
  setup: JsonObject
  cameraScan: ReturnType<typeof useCameraScan>
  family: DeviceGuideFamily
  busy: boolean
  authorizationRequired: boolean
  footerAccessory: ReactNode
  onBack: () => void
  onOpenStep: (step: SetupStep) => void
}

/**
 * The props not named here are gathered in `setupOptions` and handed to both the binding and the
 * exit hook, so a new prop reaches them unless it is listed above.
 */
export function DeviceCameraStep({
  cameraScan,
  family,
  busy: isSetupBusy,
  authorizationRequired,
  footerAccessory,
  onBack,
  ...setupOptions
}: DeviceCameraStepProps) {
  const t = useT()
  const { setup, saves, purpose } = setupOptions
  const binding = useCameraBindingWorkflow({ ...setupOptions, cameraScan })
  // No camera is bound anew under a scan.
  const busy = isSetupBusy || binding.rescanning
  const exit = useCameraStepExit(setupOptions)
  const guide = useCameraLayoutGuide(setup, saves)
  // The role whose custom mode is being edited; null keeps that dialog closed.
  const [customRole, setCustomRole] = useState<CameraBindingRole | null>(null)
  // Failed pictures are stored with the scan answer they belong to. When another answer arrives
  // the two no longer match and the set is ignored, so no effect is needed to clear it.
  const [broken, setBroken] = useState({ scan: cameraScan.answer, previews: new Set<string>() })

  const { draft, secondaryRole } = binding
  const place = (role: CameraBindingRole) =>
    buildCameraPlace(role, {
      draft,
      secondaryRole,
      scan: cameraScan.scan,
      // A new scan brings new pictures.
      failedPreviews: broken.scan === cameraScan.answer ? broken.previews : new Set(),
    })
  // The section relies on this order for its numbers and its drawing.
  const places = [place('front'), place('secondary')]
  // Looked up anew on each render, so the dialog works with the current place and not with a copy
  // from when it was opened.
  const customPlace = places.find(({ role }) => role === customRole)
  // Judged from `setup` and not from the draft. A busy setup hides its text behind the loading
  // one; a mere rescan does not, so the user can go on during it.
  const blocker = cameraStepBlocker({
    setup,
    scan: cameraScan.scan,
    secondaryRole,
    authorizationRequired,
  })

  function previewFailed(cameraId: string) {
    // The updater form keeps both entries when two pictures fail before the next render. Failures
    // of an earlier answer are dropped: if A failed under the old one and B fails now, only B
    // remains.
    setBroken(({ scan, previews }) => ({
      scan: cameraScan.answer,
      previews: new Set([...(scan === cameraScan.answer ? previews : []), cameraId]),
    }))
  }

  return (
    <>
      <DeviceCameraSection
        family={family}
        layout={guide.layout}
        places={places}
        scanning={cameraScan.loading || binding.rescanning}
        busy={busy}
        errorMessage={cameraScan.error}
        disconnected={cameraScan.scan.disconnected.length > 0}
        finishes={exit.finishes}
        // Who goes on does not need the scan.
        blockedReason={isSetupBusy ? t('common.loading') : blocker ? t(blocker) : ''}
        footerAccessory={footerAccessory}
        actions={{
          onBack,
          onOpenGuide: guide.show,
          onRescan: binding.rescanCameras,
          onSelectCamera: binding.selectCameraForRole,
          onClearCamera: binding.clearCameraBinding,
          onPreviewFailed: previewFailed,
          onSelectQuality: ({ role, modes, binding: { fps } }, qualityId) => {
            // Searches the place's modes for the chosen quality, with the current frame rate as a
            // further criterion. If there is no such mode, the click changes nothing.
            const mode = cameraModeForQuality(modes, qualityId, fps)
            if (mode) binding.applyCameraModeForRole(role, mode)
          },
          onOpenCustomMode: setCustomRole,
          onContinue: exit.continueAfterCameraSetup,
          onSkip: purpose === 'ai_training' ? exit.skipCameraSetup : undefined,
        }}
      />
      {guide.open && (
        <DeviceCameraLayoutGuideModal
          family={family}
          layout={guide.selection}
          previousLayout={guide.savedLayout}
          busy={busy}
          onClose={guide.close}
          onHide={guide.hide}
          onSelectLayout={guide.select}
          onApply={guide.apply}
        />
      )}
      {exit.skipQuestion && (
        <ConfirmDialog
          title={t('device.camera.skip')}
          hint={t('device.camera.skipWarning')}
          confirmLabel={t('device.camera.skip')}
          confirmTone="danger"
          busy={busy}
          onClose={exit.skipQuestion.cancel}
          onConfirm={exit.skipQuestion.confirm}
        />
      )}
      {customPlace && (
        <DeviceCameraCustomModeModal
          cameraLabel={t(customPlace.labelKey)}
          initialMode={customPlace.binding}
          busy={busy}
          onClose={() => setCustomRole(null)}
          onSave={(mode) => binding.applyCameraModeForRole(customPlace.role, mode)}
        />
      )}
    </>
  )
}
