/*
 * Compares what a policy declares about its robot and cameras with the current setup, and words
 * the differences for the operator. Small readers accept snake_case and camelCase fields and turn
 * them into plain strings. The verdict compares normalised robot keys, while the warnings reuse
 * the declared names for their labels. Nothing is stored here: each call works from the model and
 * setup it is given.
 */
import { robotTypeKey } from './device/normalization'
import { formatRobotTypeLabel } from './device/profiles'
import type { Translator } from './i18n'
import { asRecord, firstPresent, type JsonObject } from './records/record'
import { runStringValue } from './run'

/** Whether a policy was trained for the arm that is set up. */
type ModelRobotCompatibility = 'supported' | 'unsupported' | 'unknown'

type MaybeModel = JsonObject | null | undefined

/**
 * The first field present decides, so a blank robot_type hides a filled robotType and the verdict
 * becomes unknown.
 */
export function runSetupRobotType(setup: JsonObject): unknown {
  return firstPresent(setup, 'robot_type', 'robotType', 'robot_model', 'robotModel')
}

export function runSetupCameraFrontIndex(setup: JsonObject): string {
  return runStringValue(firstPresent(setup, 'camera_front_index', 'cameraFrontIndex'))
}

export function runSetupCameraWristIndex(setup: JsonObject): string {
  return runStringValue(firstPresent(setup, 'camera_wrist_index', 'cameraWristIndex'))
}

/**
 * Lower case, because the required roles are lowered too before they are compared.
 */
export function runSetupCameraWristRole(setup: JsonObject): string {
  return runStringValue(firstPresent(setup, 'camera_wrist_role', 'cameraWristRole')).toLowerCase()
}

/** A list, or a text with commas. */
function runModelMetadataStrings(value: unknown): string[] {
  // Anything but a list or text counts as nothing declared. "gripper,, so100_follower" gives two
  // entries, as the blank between the commas is dropped below.
  const entries = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : []
  return entries.map(runStringValue).filter(Boolean)
}

export function modelSupportedRobotTypes(model: MaybeModel): string[] {
  const record = model ?? {}
  const declared = runModelMetadataStrings(
    firstPresent(record, 'supported_robot_types', 'supportedRobotTypes', 'compatible_robot_types'),
  )
  // An empty list does not mean "no robot fits": the single type under device_requirements is
  // asked next.
  if (declared.length > 0) return declared
  return runModelMetadataStrings(firstPresent(asRecord(record.device_requirements), 'robot_type', 'robotType'))
}

export function modelRobotCompatibility(model: MaybeModel, setup: JsonObject): ModelRobotCompatibility {
  const current = robotTypeKey(runSetupRobotType(setup))
  const declared = modelSupportedRobotTypes(model).map(robotTypeKey)
  // Without a type on either side there is nothing to compare, which must not be reported as a
  // mismatch.
  if (!current || declared.length === 0) return 'unknown'
  return declared.includes(current) ? 'supported' : 'unsupported'
}

/** What does not fit, the arm first. */
export function modelCompatibilityWarnings(model: MaybeModel, setup: JsonObject, t: Translator): string[] {
  if (!model) return []
  const warnings: string[] = []
  // An unknown verdict adds no warning.
  if (modelRobotCompatibility(model, setup) === 'unsupported') {
    const expected = modelSupportedRobotTypes(model).map((type) => formatRobotTypeLabel(type))
    const current = formatRobotTypeLabel(runSetupRobotType(setup))
    warnings.push(t('run.compat.robot', { current, expected: expected.join(', ') }))
  }
  const present = setupCameraRoles(setup)
  const missing = runModelMetadataStrings(firstPresent(model, 'required_camera_roles', 'requiredCameraRoles'))
    .map((role) => role.toLowerCase())
    .filter((role) => !present.includes(role))
  if (missing.length > 0) {
    warnings.push(t('run.compat.cameras', { roles: missing.map((role) => cameraRoleLabel(role, t)).join(', ') }))
  }
  return warnings
}

function setupCameraRoles(setup: JsonObject): string[] {
  // An empty index passes on as empty text and is filtered out below; index 0 survives because it
  // is already the text "0" here.
  const front = runSetupCameraFrontIndex(setup) && 'front'
  // A wrist camera counts under its configured role, and not at all without one.
  const wrist = runSetupCameraWristIndex(setup) && runSetupCameraWristRole(setup)
  // The set keeps a role once when both cameras have the same one.
  return [...new Set([front, wrist].filter(Boolean))]
}

export function cameraRoleLabel(role: string, t: Translator): string {
  switch (role) {
    case 'front':
      return t('run.preview.front')
    case 'wrist':
    case 'gripper':
      return t('run.preview.wrist')
    case 'side':
      return t('run.preview.side')
    default:
      return t('common.unknown')
  }
}
