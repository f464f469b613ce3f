import { useEffect, useRef } from 'react'
import { api } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { isActiveRecording, loadRecordings } from '../../shared/arms/recording'
import { collectionListItems, collectionRecordingId } from '../../shared/collection'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { hadData, LOOK_MS, recordedDataset, SAVING_LIMIT_MS, savedText } from './recordingResult'

/** Nobody has read the screen in less. */
const UNREAD_MS = 1000

/** Whoever stops a recording by leaving learns on the next screen what was saved. */
export function useToldAfterLeaving(active: JsonObject | null): void {
  const last = useRef<{ recording: JsonObject; seenAt: number } | null>(null)
  useEffect(() => {
    if (!active) return
    return () => {
      last.current = { recording: active, seenAt: performance.now() }
    }
  }, [active])
  useEffect(
    () => () => {
      if (last.current && performance.now() - last.current.seenAt < UNREAD_MS) void tellSaved(last.current.recording)
    },
    [],
  )
}

async function tellSaved(left: JsonObject) {
  const isLeft = (recording: JsonObject) => collectionRecordingId(recording) === collectionRecordingId(left)
  for (const start = performance.now(); performance.now() - start < SAVING_LIMIT_MS; await delay(LOOK_MS)) {
    try {
      const recording = (await loadRecordings()).find(isLeft)
      if (!recording || isActiveRecording(recording)) continue
      const dataset = recordedDataset(recording, collectionListItems({ datasets: await api.getDatasets() }, 'datasets'))
      if (dataset) return pushToast(savedText(dataset, t))
      if (!hadData(recording)) return pushToast(t('collection.saved.none'), 'info')
    } catch {
      // It looks again.
    }
  }
}
