/*
 * Turns the draft, the scan and the failed previews into what one camera place shows. The bound
 * cameras of both places are first looked up in the scan; the ids found then decide the state of
 * each preview card, the modes on offer and whether the place's camera is missing. Nothing is kept
 * between calls.
 */
import {
  cameraSourceId,
  deviceCameraBindingOptions,
  deviceCameraPreviewCards,
} from '../../../shared/device/bindingCandidates'
import type { DeviceSetupDraft } from '../../../shared/device/setup'
import type { CameraBindingRole } from '../steps/deviceBindingDraft'
import {
  bindableCameras,
  boundCamera,
  boundCameraMode,
  type CameraScan,
  cameraBinding,
  cameraLabelKey,
  cameraModes,
  type SecondaryCameraRole,
  selectCameraKey,
} from './cameraBindings'
import { cameraModeIsProbed, cameraQualityChoices, cameraQualityId } from './deviceCameraModes'

export type CameraCard = ReturnType<typeof deviceCameraPreviewCards>[number] & {
  state: 'chosen' | 'free' | 'taken' | 'unbindable'
}

export type CameraPlace = ReturnType<typeof buildCameraPlace>

interface CameraStepOptions {
  draft: DeviceSetupDraft
  scan: CameraScan
  secondaryRole: SecondaryCameraRole
  failedPreviews: ReadonlySet<string>
}

/** One place for a camera: what may stand there, what does, and how it films. */
export function buildCameraPlace(
  role: CameraBindingRole,
  { draft, scan, secondaryRole, failedPreviews }: CameraStepOptions,
) {
  const binding = cameraBinding(draft, role)
  // Looked up in the whole scan, so a bound camera is still recognised when it could not be bound
  // anew.
  const idOfBound = (of: CameraBindingRole) => cameraSourceId(boundCamera(scan, draft, of))
  const chosen = idOfBound(role)
  const taken = idOfBound(role === 'front' ? 'secondary' : 'front')
  const options = deviceCameraBindingOptions(bindableCameras(scan))
  // By what it is: another camera may have taken its number.
  const modes = cameraModes(scan, { ...binding, source: chosen })
  // Gets the saved binding, not the source found by the scan, so a saved size and rate that are
  // not among the modes still come back as a mode and end up as customMode.
  const mode = boundCameraMode(modes, binding)
  const probed = cameraModeIsProbed(modes, mode)
  return {
    role,
    labelKey: cameraLabelKey(role, secondaryRole),
    promptKey: selectCameraKey(role, secondaryRole),
    missing: binding.source !== '' && (scan.disconnected.includes(role) || (scan.platform !== '' && !chosen)),
    /** Empty while the place has no camera. */
    boundTo: options.find(({ id }) => id === chosen)?.label ?? binding.source,
    cards: deviceCameraPreviewCards(scan.cameras, failedPreviews).map((card): CameraCard => {
      // Tested before taken, so a camera bound to both places shows as chosen in each.
      if (card.id === chosen) return { ...card, state: 'chosen' }
      if (card.id === taken) return { ...card, state: 'taken' }
      return { ...card, state: options.some(({ id }) => id === card.id) ? 'free' : 'unbindable' }
    }),
    qualities: cameraQualityChoices(modes).map((choice) => ({
      ...choice,
      selected: probed && mode !== null && choice.id === cameraQualityId(mode),
    })),
    customMode: mode !== null && !probed,
    modes,
    binding,
  }
}
