/*
 * Pins how loosely shaped setup records become a type, a model, an arm id and a draft, and what a
 * save of the cameras then sends. The tables mix snake_case and camelCase keys with nulls, blanks
 * and padded text, since the readers must cope with all of these. The profile and payload cases
 * start from a normalized draft, so they also depend on the normalization being right.
 */
import { expect, test } from 'vitest'
import {
  applyDeviceProfile,
  buildDeviceCameraPayload,
  normalizeDeviceSetupDraft,
  setupRobotHardwareId,
  setupRobotModel,
  setupRobotType,
} from './setup'

// An empty string counts as present: with robot_type '' the robot_id is not tried for the type,
// which stays empty, and robot_id then passes as the id of an arm. In the last row hardwareRobotId
// is found first and equals the type, so the arm is empty although robot_id holds 'arm-7'.
test.each([
  { setup: null, type: '', model: '—', arm: '' },
  { setup: { robot_type: '', robot_id: 'so101_follower' }, type: '', model: '—', arm: 'so101_follower' },
  { setup: { robot_id: 'so101_follower' }, type: 'so101_follower', model: 'so101_follower', arm: '' },
  { setup: { robot_type: 'so101_follower', robot_model: '' }, type: 'so101_follower', model: '—', arm: '' },
  {
    setup: {
      robotType: 'so101_follower',
      robotModel: ' SO101 ',
      robot_hardware_id: 'arm-7',
      robot_id: 'so101_follower',
    },
    type: 'so101_follower',
    model: 'SO101',
    arm: 'arm-7',
  },
  {
    setup: { robot_type: 'so101_follower', hardwareRobotId: 'so101_follower', robot_id: 'arm-7' },
    type: 'so101_follower',
    model: 'so101_follower',
    arm: '',
  },
])('$setup is a $type, model $model, arm "$arm"', ({ setup, type, model, arm }) => {
  expect([setupRobotType(setup), setupRobotModel(setup), setupRobotHardwareId(setup)]).toEqual([type, model, arm])
})

test('a draft has every field, with the defaults of an empty setup', () => {
  expect(normalizeDeviceSetupDraft(null)).toEqual({
    robot_port: '',
    leader_port: '',
    robot_type: '',
    robot_model: '',
    leader_type: '',
    default_task_text: 'Stack the blue blocks into the tray in order',
    fps: 30,
    camera_setup_mode: 'front_only',
    camera_setup_skipped: false,
    camera_front_index: '',
    camera_front_stable_id: '',
    camera_wrist_index: '',
    camera_wrist_stable_id: '',
    camera_wrist_role: '',
    camera_front_width: 640,
    camera_front_height: 480,
    camera_front_fps: 30,
    camera_wrist_width: 640,
    camera_wrist_height: 480,
    camera_wrist_fps: 30,
  })
})

// A null fps is converted to 0 instead of taking the default 30, while a null leader_port passes
// the search on to leaderPort. Index 0 is a real camera and must survive as '0'. Only the boolean
// true skips the cameras, so the text 'true' does not.
test.each([
  { setup: { fps: null }, draft: { fps: 0 } },
  { setup: { fps: '60' }, draft: { fps: 60 } },
  { setup: { camera_front_index: 0, camera_front_stable_id: null }, draft: { camera_front_index: '0' } },
  { setup: { camera_front_width: 1280 }, draft: { camera_wrist_width: 1280 } },
  { setup: { leader_port: null, leaderPort: ' COM3 ' }, draft: { leader_port: 'COM3' } },
  { setup: { camera_wrist_role: ' Gripper ' }, draft: { camera_wrist_role: 'Gripper' } },
  { setup: { camera_setup_skipped: 'true' }, draft: { camera_setup_skipped: false } },
])('the setup $setup gives $draft', ({ setup, draft }) => {
  expect(normalizeDeviceSetupDraft(setup)).toMatchObject(draft)
})

test('other arms start without ports and cameras; the same arms keep theirs', () => {
  const bound = {
    robot_port: 'can0',
    leader_port: '/dev/ttyUSB0',
    camera_front_index: '0',
    camera_wrist_role: 'side',
    camera_setup_mode: 'front_side',
    camera_front_width: 1280,
  }
  const types = { robot_type: 'halvek_k330_rs_follower', leader_type: 'polvo_arm_q57_leader' }
  const draft = normalizeDeviceSetupDraft({ ...bound, ...types, robot_model: 'Old name' })
  // Both types already match this profile, so only the model name is replaced.
  expect(applyDeviceProfile(draft, 'k330-rs')).toEqual({ ...draft, robot_model: 'K330 RS' })
  // Ports, index, role and layout return to their unbound values, while the width of 1280
  // survives. Normalizing the expected setup copies that width to the second camera, just as it
  // did for the draft.
  expect(applyDeviceProfile(draft, 'software-so101')).toEqual(
    normalizeDeviceSetupDraft({
      robot_type: 'vantorel_virtual_so101_follower',
      leader_type: 'vantorel_virtual_so101_leader',
      robot_model: 'SO101 (Software)',
      camera_front_width: 1280,
    }),
  )
})

const twoCameras = {
  camera_setup_mode: 'front_side',
  camera_front_index: 0,
  camera_front_stable_id: 's1',
  camera_wrist_index: '/dev/video2',
  camera_wrist_role: 'wrist',
}
/**
 * Without a second camera these fields go out as explicit nulls.
 */
const noSecondary = {
  camera_wrist_index: null,
  camera_wrist_stable_id: null,
  camera_wrist_width: null,
  camera_wrist_height: null,
  camera_wrist_fps: null,
}
// The layout is matched exactly, so 'FRONT_SIDE' sends a single camera. A front_side layout
// without a second index keeps its layout and the role 'side', but the binding and format stay
// null.
test.each([
  {
    name: 'two cameras',
    setup: twoCameras,
    payload: {
      camera_setup_mode: 'front_side',
      camera_front_index: 0,
      camera_front_stable_id: 's1',
      camera_wrist_index: '/dev/video2',
      camera_wrist_stable_id: null,
      camera_wrist_role: 'gripper',
      camera_wrist_width: 640,
    },
  },
  {
    name: 'skipped cameras',
    setup: { ...twoCameras, camera_setup_skipped: true },
    payload: {
      ...noSecondary,
      camera_setup_mode: 'front_only',
      camera_setup_skipped: true,
      camera_front_index: '',
      camera_front_stable_id: null,
      camera_wrist_role: null,
      camera_front_width: 640,
    },
  },
  {
    name: 'a second camera that is still to come',
    setup: { camera_setup_mode: 'front_side' },
    payload: { ...noSecondary, camera_setup_mode: 'front_side', camera_front_index: '', camera_wrist_role: 'side' },
  },
  {
    name: 'an unknown layout',
    setup: { ...twoCameras, camera_setup_mode: 'FRONT_SIDE' },
    payload: { ...noSecondary, camera_setup_mode: 'front_only', camera_front_index: 0, camera_wrist_role: null },
  },
])('a save sends $name', ({ setup, payload }) => {
  // The draft holds index 0 as the text '0', and the payload must turn it back into a number,
  // while '/dev/video2' stays text.
  expect(buildDeviceCameraPayload(normalizeDeviceSetupDraft(setup))).toMatchObject(payload)
})
