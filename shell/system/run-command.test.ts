import { expect, test, vi } from 'vitest'
import { signalProcess } from './end-process'
import { programCommand } from './run-command'

test.each([
  { command: 'C:\\runtime\\python.exe', direct: true },
  { command: 'C:\\simulator\\runtime\\bin\\python', direct: false },
  { command: 'taskkill', direct: true },
])('Windows starts $command itself: $direct', ({ command, direct }) => {
  const started = direct ? [command, ['-m', 'x']] : [process.execPath, [command, '-m', 'x']]
  expect(programCommand(command, ['-m', 'x'], 'win32')).toEqual(started)
  expect(programCommand(command, ['-m', 'x'], 'linux')).toEqual([command, ['-m', 'x']])
})

test.each([
  { signal: 'SIGTERM', asked: 0, tools: ['powershell.exe'] },
  // A program without a console hears nothing, and must not go on beside an arm.
  { signal: 'SIGTERM', asked: 1, tools: ['powershell.exe', 'taskkill.exe'] },
  { signal: 'SIGKILL', asked: 0, tools: ['taskkill.exe'] },
] as const)('on Windows $signal goes through $tools', async ({ signal, asked, tools }) => {
  const run = vi.fn(async (tool: string) => ({ code: tool === 'powershell.exe' ? asked : 0, stdout: '', stderr: '' }))
  await signalProcess(42, signal, { platform: 'win32', run })
  expect(run.mock.calls.map(([tool]) => tool)).toEqual(tools)
})
