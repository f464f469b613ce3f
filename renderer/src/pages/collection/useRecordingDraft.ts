import { useTyped } from '../../shared/hooks/useTyped'
import { collectionHashQuery, collectionQueryPrefill } from './collectionRecords'
import type { RecordingDraft } from './recordingPlan'

/** The form of the next recording; it starts with what the address hands over. */
export function useRecordingDraft() {
  const [{ draft, touched }, setForm] = useTyped('recording', readAddress)

  return {
    draft,
    /** The fields that the operator has edited. */
    touched,
    edit(field: keyof RecordingDraft, text: string) {
      setForm((form) => ({ draft: { ...form.draft, [field]: text }, touched: new Set(form.touched).add(field) }))
    },
    /** A dataset of this name was made, so the next one cannot have it. */
    clearDatasetName(made: string) {
      setForm((form) => {
        if (form.draft.datasetName.trim() !== made) return form
        return {
          draft: { ...form.draft, datasetName: '' },
          touched: new Set([...form.touched].filter((field) => field !== 'datasetName')),
        }
      })
    },
  }
}

function readAddress(): { draft: RecordingDraft; touched: ReadonlySet<keyof RecordingDraft> } {
  const { task, episodes, duration } = collectionQueryPrefill(collectionHashQuery())
  return {
    draft: {
      datasetName: '',
      taskText: task,
      numEpisodes: episodes || '10',
      episodeDuration: duration || '30',
      restDuration: '5',
    },
    touched: new Set(task ? ['taskText' as const] : []),
  }
}
