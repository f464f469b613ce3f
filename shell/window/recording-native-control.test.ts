import { expect, test } from 'vitest'
import { createRecordingNativeControl, nativeKeyPress } from './recording-native-control'

const windowsOptions = '-NoProfile -NonInteractive -ExecutionPolicy Bypass -WindowStyle Hidden -File'.split(' ')

test.each([
  {
    key: ' ArrowLeft ',
    platform: 'win32',
    expected: { tool: 'powershell', args: [...windowsOptions, 'C:\\My App\\key.ps1', '37'] },
  },
  {
    key: 'Escape',
    platform: 'darwin',
    expected: { tool: 'osascript', args: ['-e', 'tell application "System Events" to key code 53'] },
  },
  { key: 'ArrowRight', platform: 'linux', expected: 'unsupported_platform' },
  { key: 'Enter', platform: 'win32', expected: 'unsupported_key:Enter' },
  { key: 'constructor', platform: 'win32', expected: 'unsupported_key:constructor' },
  { key: ' ', platform: 'linux', expected: 'unsupported_key:<empty>' },
] as const)('"$key" on $platform', ({ key, platform, expected }) => {
  expect(nativeKeyPress(key, platform, 'C:\\My App\\key.ps1')).toEqual(expected)
})

test.each([
  { result: { status: 0 }, answer: { ok: true } },
  { result: { status: 1, stderr: ' not allowed\n', stdout: 'x' }, answer: { ok: false, error: 'not allowed' } },
  { result: { status: 1 }, answer: { ok: false, error: 'osascript exited 1' } },
  { result: { status: null, error: new Error('ENOENT') }, answer: { ok: false, error: 'ENOENT' } },
])('the tool ending with $result answers $answer', ({ result, answer }) => {
  const run = () => ({ stdout: '', stderr: '', ...result })
  const control = createRecordingNativeControl({ keyScript: '', log: () => {}, platform: 'darwin', run })
  expect(control.sendNativeRecordingKey('Escape')).toEqual(answer)
})
