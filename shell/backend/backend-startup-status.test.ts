/*
 * Checks how the backend record turns into what a page sees, and when windows hear of a change.
 * The helper builds a status over one destroyed and one open window and collects what the open one
 * receives. The table covers the conversion of single fields, the later tests the order of pushes.
 */
import { expect, test } from 'vitest'
import type { BackendStartupStatus } from '../../contract/webui'
import type { ShellWindow } from '../desktop-runtime/port'
import { classifyBackendStartupError } from './backend-startup-error'
import { type BackendStatusRecord, createBackendStatus } from './backend-startup-status'

/**
 * The destroyed window comes first and throws on a push, so a missing check would end the loop
 * before the open window is reached.
 */
function statusWithWindow() {
  const pushes: BackendStartupStatus[] = []
  const push: ShellWindow['push'] = (_subscription, value) => void pushes.push(value as BackendStartupStatus)
  const open = { destroyed: false, push } as ShellWindow
  const closing = {
    destroyed: true,
    push: () => {
      throw new Error('window is gone')
    },
  } as unknown as ShellWindow
  return { status: createBackendStatus({ windows: () => [closing, open] }), pushes }
}

const detail = classifyBackendStartupError({ reason: 'backend-process-exited' })

test.each<{ name: string; record: BackendStatusRecord; seen: Partial<BackendStartupStatus> }>([
  {
    name: 'a failed managed backend can be restarted',
    record: { ready: false, managed: true, error: 'gone', detail, logPath: '/log' },
    seen: { detail, error: 'gone', actions: { restartBackend: true, openLog: true } },
  },
  {
    name: 'while starting, the old failure has no detail and nothing can be restarted',
    record: { ready: false, starting: true, managed: true, detail },
    seen: { detail: null, actions: { restartBackend: false, openLog: false } },
  },
  {
    name: 'an outside backend is not ours to restart',
    record: { ready: false, managed: false },
    seen: { actions: { restartBackend: false, openLog: false } },
  },
  { name: 'progress is a percentage', record: { ready: false, progress: 140 }, seen: { progress: 100 } },
  { name: 'no progress is not zero', record: { ready: false, progress: null }, seen: { progress: null } },
  {
    name: 'counters are whole numbers from 1',
    record: { ready: false, currentItem: 0, totalItems: 2.7, component: ' torch ', module: ' ' },
    seen: { currentItem: 1, totalItems: 2, component: 'torch', module: null },
  },
])('$name', ({ record, seen }) => {
  // Only the fields named in `seen` are compared. Progress 140 is cut to 100, item 0 is raised to
  // 1, and 2.7 loses its fraction and gives 2.
  const { status } = statusWithWindow()
  status.replaceBackendStartupStatus(record)
  expect(status.backendReadyStatus()).toMatchObject(seen)
})

test('a patch keeps the other fields and tells every open window', () => {
  const { status, pushes } = statusWithWindow()
  status.replaceBackendStartupStatus({ ready: false, starting: true, error: 'earlier' })
  // Replacing the record is silent; the update that follows is what pushes.
  expect(pushes).toEqual([])
  status.updateBackendStartupStatus({ phase: 'manual-restart' })
  expect(pushes).toMatchObject([{ starting: true, phase: 'manual-restart', error: 'earlier' }])
})

test('pages keep the frozen state until it is taken back', () => {
  const { status, pushes } = statusWithWindow()
  // A new status starts as ready, so the frozen state says ready too.
  status.freezeRendererBackendStatus(status.backendReadyStatus())
  status.updateBackendStartupStatus({ ready: false, starting: true })
  expect(status.rendererBackendStatus().ready).toBe(true)
  status.freezeRendererBackendStatus(null)
  status.notifyBackendStartupStatus()
  // The update pushed the frozen state, ready. After the freeze was lifted, the explicit notify
  // pushed the live one, not ready.
  expect(pushes.map(({ ready }) => ready)).toEqual([true, false])
})
