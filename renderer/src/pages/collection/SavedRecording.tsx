import { collectionRecordingId } from '../../shared/collection'
import { datasetRecordId } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { JsonObject } from '../../shared/records/record'
import { savedText, useLateListing } from '../../shared/savedDataset'
import { hadData, recordedDataset } from './recordingResult'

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
  const dataset = datasets ? recordedDataset(recording, datasets) : undefined
  const isMissing = !dataset && hadData(recording)
  const saving = useLateListing(isMissing ? 'dataset' : '', onLook)

  if (isMissing && !saving && !datasets) return null // Nobody can tell.
  return (
    <div
      ref={(notice) => bringIntoView(notice, collectionRecordingId(recording))}
      className="notice recording-saved"
      data-tone={dataset && 'good'}
      role="status"
    >
      <p>
        {dataset ? savedText(dataset, t) : t(saving ? 'collection.stage.guidance.finalizing' : 'collection.saved.none')}
      </p>
      {dataset && (
        <Button variant="secondary" compact onClick={() => onOpen(datasetRecordId(dataset))}>
          {t('collection.saved.open')}
        </Button>
      )}
    </div>
  )
}

/** The recording whose end was brought into view. */
let shownId = ''

/** Once: who had scrolled down to the cameras would see an empty form, as if nothing had been saved. */
function bringIntoView(notice: HTMLElement | null, recordingId: string) {
  if (!notice || recordingId === shownId) return
  shownId = recordingId
  notice.scrollIntoView({ block: 'nearest' })
}
