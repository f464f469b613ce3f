import { useEffect, useEffectEvent, useState } from 'react'
import { describeTaskErrorNotice } from '../../shared/api'
import { collectionDatasetId, collectionDatasetName } from '../../shared/collection'
import { datasetDisplayName, datasetEpisodeCount, datasetRecordId } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { JsonObject } from '../../shared/records/record'
import { collectionRecordingFrameCount } from './activeRecordingViewModel'

const LOOK_MS = 1500
/** A recording that was saved is listed by then, also a long one on a slow disk. */
const SAVING_LIMIT_MS = 30_000
/** The recording ended early, as on a full disk, and says itself that data was saved. */
const PARTIAL_SAVED = 5020

interface SavedRecordingProps {
  recording: JsonObject
  /** Null when they could not be read. */
  datasets: readonly JsonObject[] | null
  /** Reads the datasets again. */
  onLook: () => void
  onOpen: (datasetId: string) => void
}

/** What is left of a recording that has ended, however it did. */
export function SavedRecording({ recording, datasets, onLook, onOpen }: SavedRecordingProps) {
  const t = useT()
  const [expected, setExpected] = useState(true)
  const id = collectionDatasetId(recording)
  const name = collectionDatasetName(recording)
  const dataset =
    datasets?.find((candidate) => id !== '' && datasetRecordId(candidate) === id) ??
    datasets?.find((candidate) => name !== '' && datasetDisplayName(candidate) === name)
  const hadData =
    id !== '' ||
    (collectionRecordingFrameCount(recording) ?? 0) > 0 ||
    describeTaskErrorNotice(recording, '')?.code === PARTIAL_SAVED
  // The arms may rest, or be lost, before everything is written.
  const saving = !dataset && hadData && (expected || !datasets)

  const look = useEffectEvent(onLook)
  useEffect(() => {
    if (!saving) return
    const looks = setInterval(() => look(), LOOK_MS)
    const limit = setTimeout(() => setExpected(false), SAVING_LIMIT_MS)
    return () => {
      clearInterval(looks)
      clearTimeout(limit)
    }
  }, [saving])

  if (saving && !expected) return null // Nobody can tell.
  return (
    <div className="notice recording-saved" data-tone={dataset && 'good'} role="status">
      <p>
        {dataset
          ? t('collection.saved.some', {
              name: datasetDisplayName(dataset),
              count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
            })
          : t(saving ? 'collection.stage.guidance.finalizing' : 'collection.saved.none')}
      </p>
      {dataset && (
        <Button variant="secondary" compact onClick={() => onOpen(datasetRecordId(dataset))}>
          {t('collection.saved.open')}
        </Button>
      )}
    </div>
  )
}
