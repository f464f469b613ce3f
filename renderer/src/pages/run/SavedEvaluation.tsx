import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { openProjectId } from '../../shared/project/openProject'
import { readDatasets } from '../../shared/readDatasets'
import type { JsonObject } from '../../shared/records/record'
import { givenNames, savedText, tellSavedElsewhere, useLateListing } from '../../shared/savedDataset'

/** Null when it is not known what there was before. */
function newDatasets(before: JsonObject[] | null, datasets: JsonObject[]) {
  if (!before) return null
  const ids = before.map((dataset) => datasetRecordId(dataset))
  return datasets.filter(
    (dataset) => !ids.includes(datasetRecordId(dataset)) && !givenNames.has(datasetDisplayName(dataset)),
  )
}

/** Of two, nobody can tell which it is. */
const onlyOne = (datasets: JsonObject[] | null) => (datasets?.length === 1 ? datasets[0]! : null)

/** What an evaluation has saved. No run names its dataset, so the one that is new after the run is looked for. */
export function useSavedEvaluation(atWork: boolean) {
  /** Another text for each run; empty once there is nothing to wait for. */
  const [awaited, setAwaited] = useState('')
  const [saved, setSaved] = useState<JsonObject | null>(null)
  const before = useRef<Promise<JsonObject[] | null>>(Promise.resolve(null))
  const project = useRef(Promise.resolve(''))

  const look = useCallback(async () => {
    const found = newDatasets(await before.current, await readDatasets().catch(() => []))
    if (found?.length !== 0) setAwaited('')
    setSaved(onlyOne(found))
  }, [])
  const isExpected = useLateListing(atWork ? '' : awaited, look)

  const tellElsewhere = useEffectEvent(() => {
    if (atWork ? !awaited : !isExpected) return
    const [known, ownProject] = [before.current, project.current]
    void tellSavedElsewhere(async () => {
      const found = onlyOne(newDatasets(await known, await readDatasets()))
      // All datasets of another project would be new.
      return found && (await openProjectId().catch(() => '')) === (await ownProject) ? found : null
    })
  })
  useEffect(() => () => tellElsewhere(), [])

  return {
    saved,
    /** Told before each run. */
    expect(isRecorded: boolean) {
      setSaved(null)
      setAwaited(isRecorded ? crypto.randomUUID() : '')
      if (!isRecorded) return
      before.current = readDatasets().catch(() => null)
      project.current = openProjectId().catch(() => '')
    },
  }
}

export function SavedEvaluation({ dataset }: { dataset: JsonObject }) {
  const t = useT()
  return (
    <div className="notice run-saved" data-tone="good" role="status">
      <p>{savedText(dataset, t)}</p>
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
