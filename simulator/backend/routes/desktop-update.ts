/*
 * Acts out an update of the desktop shell: a check for an offered version, a download that takes
 * six seconds, and an apply step. The download is a task in the world, and its progress follows
 * from the clock. The status answers and the apply step both depend on whether that task exists.
 */
import type { Call, Route } from '../http/operation'
import { BackendError } from '../world/backend-error'
import { startTask, taskProgress, taskStatus, tasksOf } from '../world/tasks'
import type { World } from '../world/world'

export const desktopUpdateRoutes: Route[] = [
  ['GET', '/api/desktop/update/status', ({ world, now }) => updateStatus(world, now)],
  ['POST', '/api/desktop/update/check', checkUpdate],
  ['POST', '/api/desktop/update/download', downloadUpdate],
  ['POST', '/api/desktop/update/apply', applyUpdate],
]

const DOWNLOAD_MS = 6000
/**
 * 90 MiB, which is 94,371,840 bytes.
 */
const UPDATE_BYTES = 90 * 1024 * 1024

/**
 * There are three states: no download, with a null percentage and a total of 0; a running one; and
 * a finished one, reported as pending. At half progress it shows 50 percent and 47,185,920 bytes.
 */
function updateStatus(world: World, now: number) {
  const download = tasksOf(world, 'shellUpdate')[0]
  const downloading = download !== undefined && taskStatus(download, now) === 'running'
  const done = download ? taskProgress(download, now) : 0
  return {
    downloading,
    update_pending: download !== undefined && !downloading,
    pending_version: download?.data.version ?? '',
    download_percent: download ? done * 100 : null,
    download_bytes_done: Math.round(done * UPDATE_BYTES),
    download_bytes_total: download ? UPDATE_BYTES : 0,
  }
}

function checkUpdate({ world, now }: Call) {
  // Checking only reads the offered version. It starts no download.
  const version = world.offeredShellVersion
  return {
    available: version !== null,
    version: version ?? '',
    url: '',
    checked: true,
    status: updateStatus(world, now),
  }
}

function downloadUpdate({ world, now }: Call) {
  const version = world.offeredShellVersion
  if (!version) throw new BackendError('system.update.none', 'There is no update to download.', { status: 409 })
  // A repeated request joins the download that is there, running or finished, and does not start
  // over. The version is stored with the task, so the pending version stays the one that was
  // downloaded.
  if (tasksOf(world, 'shellUpdate').length === 0) {
    startTask(world, now, 'shellUpdate', [{ name: 'downloading', endsAt: now + DOWNLOAD_MS }], { version })
  }
  return { status: updateStatus(world, now) }
}

/** A virtual update has nothing to install. Without one the shell just starts again. */
function applyUpdate({ world }: Call) {
  // Any download task blocks this step, even one still running. Only a world without one is told
  // to relaunch.
  if (tasksOf(world, 'shellUpdate').length > 0) {
    throw new BackendError('system.update.apply_failed', 'A simulated update cannot be installed.', { code: 1013 })
  }
  return { apply_mode: 'relaunch' }
}
