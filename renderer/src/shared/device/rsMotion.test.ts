/*
 * Tests both directions between the backend's motion settings and the text in the RS controls:
 * reading a record into text, and turning typed text into a payload or an error. Readers accept
 * snake_case and camelCase names and prefer the values in effect to stored ones. The payload
 * functions throw with the name of the field at fault.
 */
import { expect, test } from 'vitest'
import {
  rsMitKpApiPayload,
  rsMitKpControlValues,
  rsMotionCapApiPayload,
  rsMotionCapSelectValue,
  rsNativeGripperSpeedApiPayload,
  rsNativeGripperSpeedControlValue,
} from './rsMotion'

// A disabled cap gives '0' even with 12 stored, and a number that is not marked as configured is
// ignored. If it is configured but has no number, the cap also reads as '0'.
test.each([
  { motion: null, choice: 'default' },
  { motion: { motion_cap_enabled: false, stored_configured: true, stored_max_relative_target_deg: 12 }, choice: '0' },
  { motion: { stored_configured: false, stored_max_relative_target_deg: 12 }, choice: 'default' },
  { motion: { storedConfigured: true, storedMaxRelativeTargetDeg: '12' }, choice: '12' },
  { motion: { stored_configured: true }, choice: '0' },
])('$motion shows the cap "$choice"', ({ motion, choice }) => {
  expect(rsMotionCapSelectValue(motion)).toBe(choice)
})

// Null asks for the default, which differs from 0, the value for no cap.
test.each([
  [' default ', null],
  ['', null],
  ['12', 12],
  ['0', 0],
])('the cap "%s" is saved as %o', (choice, max_relative_target_deg) => {
  expect(rsMotionCapApiPayload(choice)).toEqual({ max_relative_target_deg })
})

/**
 * '0' and '500' are the limits and are both allowed; ' 12.5 ' shows that outer spaces do no harm.
 */
const gains = {
  shoulder_pan: '0',
  shoulder_lift: ' 12.5 ',
  elbow_flex: '500',
  wrist_flex: '4',
  wrist_yaw: '5',
  wrist_roll: '6',
}

test('the values in use are taken whole, not mixed with stored ones', () => {
  // The values in effect lack `wrist_yaw`. The stored '5' must not fill the gap, so the field
  // stays empty and saving it fails.
  const { wrist_yaw, ...others } = gains
  const motion = { effective_mit_kp: others, stored_mit_kp: gains, storedGripperMitKp: 7 }
  const values = rsMitKpControlValues(motion)
  expect(values).toEqual({ mitKp: { ...gains, shoulder_lift: '12.5', wrist_yaw: '' }, gripperMitKp: '7' })
  expect(() => rsMitKpApiPayload(values)).toThrow('wrist_yaw must be a finite number')
})

test('typed values are saved as numbers', () => {
  expect(rsMitKpApiPayload({ mitKp: gains, gripperMitKp: '7' })).toEqual({
    mit_kp: { shoulder_pan: 0, shoulder_lift: 12.5, elbow_flex: 500, wrist_flex: 4, wrist_yaw: 5, wrist_roll: 6 },
    gripper_mit_kp: 7,
  })
})

// A seventh joint is refused just as a missing one would be. In the second row two joints are
// wrong, but `elbow_flex` is checked before `wrist_roll`, so its message is the one thrown.
test.each([
  { typed: { mitKp: { ...gains, gripper: '1' } }, message: 'RS MIT Kp requires a complete six-joint mapping' },
  {
    typed: { mitKp: { ...gains, wrist_roll: 'x', elbow_flex: '500.1' } },
    message: 'elbow_flex must be between 0 and 500',
  },
  { typed: { gripperMitKp: '-1' }, message: 'gripper_mit_kp must be between 0 and 500' },
  { typed: { gripperMitKp: ' ' }, message: 'gripper_mit_kp must be a finite number' },
])('$message', ({ typed, message }) => {
  expect(() => rsMitKpApiPayload({ mitKp: gains, gripperMitKp: '7', ...typed })).toThrow(message)
})

test('the gripper has a speed above 0 and up to 720', () => {
  expect(rsNativeGripperSpeedControlValue({})).toBe('30')
  expect(rsNativeGripperSpeedControlValue({ stored_native_gripper_speed_deg_s: 45 })).toBe('45')
  expect(rsNativeGripperSpeedApiPayload(' 720 ')).toEqual({ native_gripper_speed_deg_s: 720 })
  expect(() => rsNativeGripperSpeedApiPayload('720.5')).toThrow('must be within (0, 720]')
  expect(() => rsNativeGripperSpeedApiPayload('0')).toThrow('must be within (0, 720]')
  // Empty text would convert to 0, so it is refused before the range check and gets a message of
  // its own.
  expect(() => rsNativeGripperSpeedApiPayload('')).toThrow('must be a finite number')
})
