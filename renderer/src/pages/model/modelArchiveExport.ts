import { useSyncExternalStore } from 'react'
import { ApiError, api, describeApiError } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { createListeners } from '../../shared/api/listeners'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { t } from '../../shared/i18n'
import { pushErrorToast, pushToast, savedFileToastKey } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, num, str } from '../../shared/records/record'

const POLL_MS = 500
/** For so long nobody may answer; the packaging goes on meanwhile. */
const PATIENCE_MS = 60_000

interface ActiveModelArchiveExport {
  /** The model's. */
  id: string
  /** Null until the backend has told. */
  progress: ModelArchiveExportProgress | null
  /** The package is whole and on its way to the operator's downloads. */
  downloading: boolean
}

interface ModelArchiveExportProgress {
  percent: number
  bytesDone: number
  bytesTotal: number
}

// The backend packages one model at a time, and the work goes on while the operator is on other screens.
let active: ActiveModelArchiveExport | null = null
const changes = createListeners<[]>()

function publish(next: ActiveModelArchiveExport | null) {
  active = next
  changes.notify()
}

export const activeModelArchiveExport = () => active

export function useActiveModelArchiveExport(): ActiveModelArchiveExport | null {
  return useSyncExternalStore(changes.subscribe, activeModelArchiveExport)
}

function exportProgressFromState(state: JsonObject): ModelArchiveExportProgress {
  const bytesDone = num(state.bytes_done)
  const bytesTotal = num(state.bytes_total)
  const percent = bytesTotal > 0 ? Math.min(100, Math.round((100 * bytesDone) / bytesTotal)) : 0
  return { percent, bytesDone, bytesTotal }
}

/** Follows the packaging of a model to its end, then saves the archive. Does nothing while another is followed. */
async function observeModelArchiveExport(id: string, progress: ModelArchiveExportProgress | null = null) {
  if (active) return
  publish({ id, progress, downloading: false })
  try {
    if (await isPackaged(id)) await download(id)
  } catch (error) {
    pushErrorToast(describeApiError(error), { key: `model:export-build:${id}` })
  } finally {
    publish(null)
  }
}

async function isPackaged(id: string): Promise<boolean> {
  let lastAnswer = performance.now()
  for (;;) {
    let state: JsonObject
    try {
      state = asRecord(await api.getModelArchiveBuildProgress(id))
      lastAnswer = performance.now()
    } catch (error) {
      const isGone = error instanceof ApiError && error.status === 404
      if (isGone || performance.now() - lastAnswer > PATIENCE_MS) throw error
      await delay(POLL_MS)
      continue
    }
    const progress = exportProgressFromState(state)
    switch (state.status) {
      case 'ready':
        publish({ id, progress: { ...progress, percent: 100 }, downloading: true })
        return true
      case 'error':
      // The backend knows nothing of it any more, as after a restart.
      case 'idle':
        throw new Error(str(state.error, t('model.archive.exportFailed')))
      case 'cancelled':
        pushToast(t('model.archive.exportCancelled'))
        return false
      default:
        publish({ id, progress, downloading: false })
        await delay(POLL_MS)
    }
  }
}

async function download(id: string) {
  const address = str(firstPresent(asRecord(await api.exportModel(id)), 'download_url', 'downloadUrl'), '')
  if (!address) throw new Error(t('model.archive.downloadMissing'))
  const { filename } = await api.downloadUrl(address)
  pushToast(t('model.archive.exported'), 'success', { key: savedFileToastKey(filename) })
}

/** Begins to package a model, or takes up what the backend packages already. */
export async function startModelArchiveExport(id: string) {
  try {
    await api.startModelArchiveBuild(id)
    void observeModelArchiveExport(id)
  } catch (error) {
    // An answer that was lost, or a packaging from before the page was loaded.
    await resumeModelArchiveExport(() => true)
    if (active?.id !== id) throw error
  }
}

/** Whoever follows the packaging tells that it has ended. */
export const cancelModelArchiveExport = (id: string) =>
  writeOrSee(
    () => api.cancelModelArchiveBuild(id),
    async () => {
      await delay(2 * POLL_MS)
      return active?.id !== id
    },
  )

/** Takes up the packaging that a page before this one has begun. */
export async function resumeModelArchiveExport(isWanted: () => boolean) {
  if (active) return
  try {
    const state = asRecord(await api.getActiveModelArchiveBuild())
    const id = str(state.model_id, '')
    if (id && state.status === 'packaging' && isWanted())
      void observeModelArchiveExport(id, exportProgressFromState(state))
  } catch {
    // Nothing is known to go on; the backend itself refuses a second packaging.
  }
}
