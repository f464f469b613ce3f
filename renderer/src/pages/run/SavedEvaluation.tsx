import { useCallback, useRef, useState } from 'react'
import { api } from '../../shared/api'
import { collectionListItems } from '../../shared/collection'
import { datasetDisplayName, datasetEpisodeCount, datasetRecordId } from '../../shared/dataset'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'

const LOOK_MS = 1500
/** What was saved is listed by then. */
const LOOKS = 40

const readDatasets = async () => collectionListItems({ datasets: await api.getDatasets() }, 'datasets')

/** What an evaluation has saved. No run names its dataset, so the one that is new after the run is looked for. */
export function useSavedEvaluation(atWork: boolean) {
  const [expected, setExpected] = useState(false)
  const [saved, setSaved] = useState<JsonObject | null>(null)
  const before = useRef<Promise<JsonObject[] | null>>(Promise.resolve(null))
  const looks = useRef(0)

  const look = useCallback(async () => {
    const [known, datasets] = await Promise.all([before.current, readDatasets().catch(() => [])])
    const ids = known?.map((dataset) => datasetRecordId(dataset))
    const [found, another] = datasets.filter((dataset) => ids && !ids.includes(datasetRecordId(dataset)))
    if (found || !ids || ++looks.current === LOOKS) setExpected(false)
    // Of two, nobody can tell which it is.
    if (found && !another) setSaved(found)
  }, [])
  useSilentObservation(expected && !atWork, LOOK_MS, look)

  return {
    saved,
    /** Told before each run. */
    expect(isRecorded: boolean) {
      setSaved(null)
      setExpected(isRecorded)
      looks.current = 0
      if (isRecorded) before.current = readDatasets().catch(() => null)
    },
  }
}

export function SavedEvaluation({ dataset }: { dataset: JsonObject }) {
  const t = useT()
  return (
    <div className="notice run-saved" data-tone="good" role="status">
      <p>
        {t('collection.saved.some', {
          name: datasetDisplayName(dataset),
          count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
        })}
      </p>
      <a
        className="button"
        data-variant="secondary"
        data-compact
        href={`#/data?dataset_id=${encodeURIComponent(datasetRecordId(dataset))}`}
      >
        {t('collection.saved.open')}
      </a>
    </div>
  )
}
