/*
 * When the component unmounts, a recording that was active until less than a second before is
 * looked up again, so that the user can be told what was saved.
 */
import { useEffect, useRef } from 'react'
import { isActiveRecording, loadRecordings } from '../../shared/arms/recording'
import { collectionRecordingId } from '../../shared/collection'
import { readDatasets } from '../../shared/readDatasets'
import type { JsonObject } from '../../shared/records/record'
import { tellSavedElsewhere } from '../../shared/savedDataset'
import { hadData, recordedDataset } from './recordingResult'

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
  // Must stay below the effect above: at unmount cleanups run in the order of declaration, so
  // last.current is filled before it is read here.
  useEffect(
    () => () => {
      if (last.current && performance.now() - last.current.seenAt < UNREAD_MS) void tellSaved(last.current.recording)
    },
    [],
  )
}

function tellSaved(left: JsonObject) {
  const isLeft = (recording: JsonObject) => collectionRecordingId(recording) === collectionRecordingId(left)
  return tellSavedElsewhere(async () => {
    const recording = (await loadRecordings()).find(isLeft)
    if (!recording || isActiveRecording(recording)) return null
    // Without a dataset, 'none' is said only of a recording that had no data; one with data gives
    // null.
    return recordedDataset(recording, await readDatasets()) ?? (hadData(recording) ? null : 'none')
  })
}
