/*
 * Checks how loosely shaped scan replies become the rows, status texts and preview cards from
 * which ports, channels and cameras are chosen. The cases concentrate on blank names, absent
 * fields and the differences between platforms.
 */
import { expect, test } from 'vitest'
import { translateForLanguage } from '../i18n'
import type { Translator } from '../i18n/types'
import {
  cameraBindingCandidateAllowed,
  canCandidateStatusText,
  deviceCameraPreviewCards,
  deviceListItems,
  devicePortBindingCandidateProjections,
} from './bindingCandidates'

/**
 * The language is fixed per call here, so these tests do not depend on a globally set one.
 */
const t: Translator = (key: string, values?: object) => translateForLanguage('en', key, { ...values })
const list = [{ path: 'COM3' }]

test.each([
  { payload: list },
  { payload: { ports: list } },
  { payload: { items: list } },
  { payload: { ports: { items: list } } },
])('the list in $payload', ({ payload }) => {
  // toBe asks for the very same array, so the list has to be passed through and not copied.
  expect(deviceListItems(payload, 'ports')).toBe(list)
  expect(deviceListItems({ ports: 'COM3' }, 'ports')).toEqual([])
})

// With 0 of 7 motors the channel still reads as ready, because the partial text needs at least one
// motor found.
test.each([
  [{ verified: true }, 'CAN channel ready'],
  [{ verified: true, motor_count: 5, expected_motor_count: 7 }, 'Partial servos no response (5/7 found)'],
  [{ responsive: true, motor_count: 0, expected_motor_count: 7 }, 'CAN channel ready'],
  [{ responsive: false, status: 'no_response' }, 'No response'],
  [{ status: 'adapter_error' }, 'CAN adapter not connected'],
  [{ status: 'strange', driver: 'gs_usb' }, 'gs_usb'],
  [{}, 'SocketCAN'],
])('the channel %o reads "%s"', (canInterface, text) => {
  expect(canCandidateStatusText(canInterface, t).text).toBe(text)
})

test('only what can be bound has a row, and only an open channel can be chosen', () => {
  // The blank channel leaves no value to save, so it gets no row; can1 gets one but was not
  // reported as open.
  const channels = [{ channel: 'can0', name: 'Adapter', verified: true }, { channel: 'can1' }, { channel: ' ' }]
  expect(devicePortBindingCandidateProjections(channels, 'can', t)).toMatchObject([
    { value: 'can0', label: 'Adapter', canBind: true },
    { value: 'can1', label: 'can1', canBind: false },
  ])
  // A blank path still counts as present: the lookup does not move on to COM7, and the row is
  // dropped.
  const ports = [{ path: ' ', id: 'COM7' }, { device_path: 'COM3' }]
  expect(devicePortBindingCandidateProjections(ports, 'serial', t)).toMatchObject([{ value: 'COM3', canBind: true }])
})

test('a camera that Linux could take for another one cannot be bound', () => {
  expect(cameraBindingCandidateAllowed({ path: '/dev/video0' }, 'linux')).toBe(false)
  expect(cameraBindingCandidateAllowed({ path: '/dev/video0', stable_id: 'usb-1' }, 'linux')).toBe(true)
  // The index 0 is a valid source although the number is falsy.
  expect(cameraBindingCandidateAllowed({ index_or_path: 0 }, 'win32')).toBe(true)
})

test('a picture that failed to show is left out of its card', () => {
  const picture = 'data:image/jpeg;base64,AAAA'
  // A name is not a source, so the third camera gets no card.
  const cameras = [
    { id: 'a', name: 'Top', stable_id: 'usb-1', preview_image_data_url: picture },
    { id: 'b', preview_image_data_url: picture },
    { name: 'Nameless' },
  ]
  // Camera b has no stable id, which leaves its identity as the bare id.
  expect(deviceCameraPreviewCards(cameras, new Set(['b']))).toEqual([
    { id: 'a', key: 'a', label: 'Top', identity: 'a · usb-1', previewUrl: picture },
    { id: 'b', key: 'b', label: 'b', identity: 'b', previewUrl: null },
  ])
})
