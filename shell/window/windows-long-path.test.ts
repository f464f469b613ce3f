import { expect, test } from 'vitest'
import { createWindowsLongPath } from './windows-long-path'

const answering = (platform: NodeJS.Platform, ...answers: (string | Error)[]) =>
  createWindowsLongPath({
    platform,
    log: () => {},
    async run() {
      const stdout = answers.shift()!
      if (stdout instanceof Error) throw stdout
      return { stdout }
    },
  })

test.each([
  { what: 'the prompt is declined', answers: ['1223\r\n'], error: 'cancelled' },
  { what: 'a policy undoes the change', answers: ['0', ''], error: 'verify_failed' },
  { what: 'PowerShell is missing', answers: [new Error('ENOENT')], error: 'spawn_failed' },
])('when $what the answer is $error', async ({ answers, error }) => {
  expect(await answering('win32', ...answers).enableWindowsLongPaths()).toEqual({ ok: false, error })
})

test('only a value that reads back as 1 counts as enabled', async () => {
  expect(await answering('win32', '0\r\n', '1\r\n').enableWindowsLongPaths()).toEqual({ ok: true })
  expect(await answering('win32', '').getWindowsLongPathStatus()).toEqual({ supported: true, enabled: false })
  expect(await answering('win32', new Error()).getWindowsLongPathStatus()).toEqual({ supported: true, enabled: null })
  expect(await answering('linux').enableWindowsLongPaths()).toEqual({ ok: false, error: 'unsupported_platform' })
})
