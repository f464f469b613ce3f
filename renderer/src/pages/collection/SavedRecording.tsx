import { collectionDatasetId } from '../../shared/collection'
import { datasetDisplayName, datasetEpisodeCount, datasetRecordId } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { type JsonObject, str } from '../../shared/records/record'
import { collectionRecordingFrameCount } from './activeRecordingViewModel'

interface SavedRecordingProps {
  recording: JsonObject
  datasets: readonly JsonObject[]
  onOpen: (datasetId: string) => void
}

/** What is left of a recording that has ended, however it did. */
export function SavedRecording({ recording, datasets, onOpen }: SavedRecordingProps) {
  const t = useT()
  const id = collectionDatasetId(recording)
  const name = str(recording.dataset_name ?? recording.datasetName, '')
  const dataset =
    datasets.find((candidate) => id !== '' && datasetRecordId(candidate) === id) ??
    datasets.find((candidate) => name !== '' && datasetDisplayName(candidate) === name)
  if (!dataset) {
    // It may be on its way into the list, unless there never was anything to save.
    const isEmpty = id === '' && !collectionRecordingFrameCount(recording)
    return isEmpty && <p className="notice recording-saved">{t('collection.saved.none')}</p>
  }
  return (
    <div className="notice recording-saved" data-tone="good" role="status">
      <p>
        {t('collection.saved.some', {
          name: datasetDisplayName(dataset),
          count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
        })}
      </p>
      <Button variant="secondary" compact onClick={() => onOpen(datasetRecordId(dataset))}>
        {t('collection.saved.open')}
      </Button>
    </div>
  )
}
