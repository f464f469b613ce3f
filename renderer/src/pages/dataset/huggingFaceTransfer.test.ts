/*
 * Checks what the Hugging Face dialog shows and allows, by building its view model from plain
 * records without a backend. The cases cover when the form can be sent, how name conflicts are
 * worded, and which upload belongs to the chosen dataset. Each starts from a valid upload of
 * dataset "a" and changes only what it is about.
 */
import { beforeEach, expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildHuggingFaceModalViewModel } from './huggingFaceTransfer'

beforeEach(() => setLanguage('en'))

type Input = Parameters<typeof buildHuggingFaceModalViewModel>[0]

/**
 * The form is merged by itself, after the other changes, so a case can name one field and keep the
 * defaults of the rest.
 */
function viewOf({ form, ...changes }: Partial<Omit<Input, 'form'>> & { form?: Partial<Input['form']> }) {
  return buildHuggingFaceModalViewModel({
    t,
    mode: 'upload',
    account: { connected: true },
    inspection: null,
    downloadJob: null,
    uploadJob: null,
    datasets: [{ id: 'a', name: 'Towels' }],
    ...changes,
    form: {
      repoId: 'me/towels',
      datasetName: '',
      revision: '',
      privateRepo: true,
      updateExisting: false,
      uploadDatasetId: 'a',
      ...form,
    },
  })
}

// The import without a name gets an empty dataset list: its fallback name, "towels" from the
// repository, would otherwise be taken, and that alone would block it.
test.each([
  { of: 'an upload', input: {}, can: true },
  { of: 'an upload by nobody', input: { account: { connected: 'yes' } }, can: false },
  { of: 'an upload to nowhere', input: { form: { repoId: ' ' } }, can: false },
  { of: 'an import without a name', input: { mode: 'import' as const, datasets: [] }, can: false },
  { of: 'an import', input: { mode: 'import' as const, form: { datasetName: 'New' } }, can: true },
  {
    of: 'an import under a taken name',
    input: { mode: 'import' as const, form: { datasetName: 'TOWELS' } },
    can: false,
  },
])('$of can be sent: $can', ({ input, can }) => {
  expect(viewOf(input).canSubmit).toBe(can)
})

test('a conflict about the name is told in words, and blocks the import', () => {
  // No listed dataset is called "Fresh", so the error can only come from the inspection. The empty
  // object yields no text and is dropped.
  const inspection = { conflicts: ['local_dataset_name', { user_message: 'Too large' }, {}] }
  const view = viewOf({ mode: 'import', inspection, form: { datasetName: 'Fresh' } })
  const taken = 'A dataset named “Fresh” already exists in this project. Choose another name.'
  expect(view.datasetNameError).toBe(taken)
  expect(view.inspection).toEqual({
    repoId: 'me/towels',
    repoUrl: 'Repo URL not returned',
    conflicts: [taken, 'Too large'],
  })
})

test('the form shows the upload of its own dataset only', () => {
  const uploadJob = { job_id: 'j', dataset_id: 'b', status: 'uploading' }
  expect(viewOf({ uploadJob })).toMatchObject({ upload: null, active: false })
  // Cancelling is not an end, so the job still counts as active. Its 0 percent becomes null.
  const own = { ...uploadJob, dataset_id: 'a', status: 'cancelling', progress_percent: 0 }
  const shown = { status: 'Cancelling upload', percent: null, active: true, repoUrl: '' }
  expect(viewOf({ uploadJob: own })).toMatchObject({ upload: shown, active: true })
  // The job under way belongs to "b", so the form falls back to the upload recorded on dataset
  // "a".
  const datasets = [{ id: 'a', hf_upload: { job_id: 'old', status: 'ready' } }]
  expect(viewOf({ uploadJob, datasets }).upload).toMatchObject({ id: 'old', status: 'Upload complete' })
})
