import { useEffect, useEffectEvent, useSyncExternalStore } from 'react'
import { api, describeApiErrorNotice, type ErrorNoticeData, isAbortError } from '../../shared/api'
import { createListeners } from '../../shared/api/listeners'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { t } from '../../shared/i18n'
import { pushErrorToast, pushToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { isDuplicateModelName, modelListItems, modelRecordId, modelSourceKind } from './modelRecord'

interface ArchiveImport {
  isOpen: boolean
  file: File | null
  name: string
  error: ErrorNoticeData | null
  /** "unpacking" once every byte has been sent: from then on the backend no longer lets go. */
  phase: { sent: number } | 'unpacking' | null
}

const AT_REST: ArchiveImport = { isOpen: false, file: null, name: '', error: null, phase: null }

// An archive of many gigabytes is on its way also while the operator is on other screens, and is the only one.
let state = AT_REST
let upload: AbortController | null = null
const changes = createListeners<[]>()

function change(part: Partial<ArchiveImport>) {
  state = { ...state, ...part }
  changes.notify()
}

const TOAST_KEY = 'model-archive-import'
/** The name of the model on its way. What a new page finds here ended with the old one. */
const UNDER_WAY_KEY = 'vantorel.model.import'

function tellOfLostImport() {
  const name = localStorage.getItem(UNDER_WAY_KEY)
  if (!name || upload) return
  localStorage.removeItem(UNDER_WAY_KEY)
  pushToast(t('model.archive.importLost', { name }), 'warning', { key: TOAST_KEY, persistent: true })
}

const nameOf = (archive: File) => archive.name.replace(/\.zip$/i, '')

const warn = (message: string) => void pushToast(message, 'warning')

/** Uploads a model's archive, apart from all other work on the models. */
export function useModelArchiveImport(models: readonly JsonObject[], refreshModelsSilently: () => Promise<unknown>) {
  const { isOpen, file, name, error, phase } = useSyncExternalStore(changes.subscribe, () => state)
  useEffect(() => {
    tellOfLostImport()
    const address = window.location.hash
    // A screen that begins anew because its backend has returned opens with the form as it was.
    return () => {
      if (window.location.hash !== address) change({ isOpen: false })
    }
  }, [])
  const isUnderWay = phase !== null
  const refresh = useEffectEvent(refreshModelsSilently)
  useEffect(() => (isUnderWay ? () => void refresh() : undefined), [isUnderWay])

  function selectFile(chosen: File | undefined) {
    if (!chosen) return
    if (!/\.zip$/i.test(chosen.name)) {
      warn(t('model.archive.zipRequired'))
      return
    }
    change({ file: chosen, error: null })
    const isTyped = name.trim() !== '' && name !== (file && nameOf(file))
    if (isTyped) return
    const proposed = nameOf(chosen)
    change({ name: proposed })
    if (isDuplicateModelName(models, proposed)) warn(t('common.nameDuplicate'))
  }

  async function submit() {
    if (upload) return
    const wanted = name.trim()
    if (!file) return warn(t('model.archive.fileRequired'))
    if (!wanted) return warn(t('model.manage.nameRequired'))
    // The backend would tell only after the whole archive has been sent and unpacked.
    if (isDuplicateModelName(models, wanted)) return warn(t('common.nameDuplicate'))
    await send(file, wanted, new Set(models.map((model) => modelRecordId(model))))
  }

  return {
    isOpen,
    file,
    name,
    setName: (typed: string) => change({ name: typed }),
    error,
    phase,
    isDuplicate: phase === null && isDuplicateModelName(models, name),
    /** An import under way is shown as it is. */
    open: () => change({ ...(!phase && AT_REST), isOpen: true }),
    close: () => phase || change(AT_REST),
    hide: () => change({ isOpen: false }),
    selectFile,
    submit,
    cancel: () => upload?.abort(),
  }
}

async function send(file: File, name: string, knownIds: ReadonlySet<string>) {
  const controller = new AbortController()
  const { signal } = controller
  upload = controller
  localStorage.setItem(UNDER_WAY_KEY, name)
  change({ error: null, phase: { sent: 0 } })
  const onProgress = (sent: number) => change({ phase: sent >= 1 ? 'unpacking' : { sent } })
  // Another model may have taken the name meanwhile, and then this one was refused.
  const isThis = (model: JsonObject) =>
    isDuplicateModelName([model], name) && modelSourceKind(model) === 'imported' && !knownIds.has(modelRecordId(model))
  try {
    await writeOrSee(
      () => api.importModelArchive(file, { name, signal, onProgress }),
      async () => !signal.aborted && modelListItems({ models: await api.getModels() }, 'models').some(isThis),
    )
    state = AT_REST
    pushToast(t('model.archive.imported'), 'success', { key: TOAST_KEY })
  } catch (failure) {
    if (isAbortError(failure)) return warn(t('model.archive.importCancelled'))
    const notice = describeApiErrorNotice(failure)
    change({ error: notice })
    pushErrorToast(notice, { key: TOAST_KEY })
  } finally {
    upload = null
    localStorage.removeItem(UNDER_WAY_KEY)
    change({ phase: null })
  }
}

export type ModelArchiveImport = ReturnType<typeof useModelArchiveImport>
