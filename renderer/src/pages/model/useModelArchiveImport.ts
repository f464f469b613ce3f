import { useRef, useState } from 'react'
import { api, describeApiErrorNotice, type ErrorNoticeData, isAbortError } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { useT } from '../../shared/i18n'
import { pushErrorToast, pushToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { isDuplicateModelName, modelListItems } from './modelRecord'

/** Uploads a model's archive, apart from all other work on the models. */
export function useModelArchiveImport(models: readonly JsonObject[], refreshModelsSilently: () => Promise<unknown>) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const [file, setFile] = useState<File | null>(null)
  const [name, setName] = useState('')
  const [error, setError] = useState<ErrorNoticeData | null>(null)
  /** "unpacking" once every byte has been sent: from then on the backend no longer lets go. */
  const [phase, setPhase] = useState<{ sent: number } | 'unpacking' | null>(null)
  const upload = useRef<AbortController | null>(null)
  const warn = (message: string) => void pushToast(message, 'warning')

  function clear() {
    setFile(null)
    setName('')
    setError(null)
  }

  function selectFile(chosen: File | undefined) {
    if (!chosen) return
    if (!/\.zip$/i.test(chosen.name)) {
      warn(t('model.archive.zipRequired'))
      return
    }
    setFile(chosen)
    if (name.trim()) return
    const proposed = chosen.name.replace(/\.zip$/i, '')
    setName(proposed)
    if (isDuplicateModelName(models, proposed)) warn(t('common.nameDuplicate'))
  }

  async function submit() {
    if (upload.current) return
    const wanted = name.trim()
    if (!file) return warn(t('model.archive.fileRequired'))
    if (!wanted) return warn(t('model.manage.nameRequired'))
    // The backend would tell only after the whole archive has been sent and unpacked.
    if (isDuplicateModelName(models, wanted)) return warn(t('common.nameDuplicate'))

    const controller = new AbortController()
    upload.current = controller
    setError(null)
    setPhase({ sent: 0 })
    try {
      await writeOrSee(
        () =>
          api.importModelArchive(file, {
            name: wanted,
            signal: controller.signal,
            onProgress: (sent) => setPhase(sent >= 1 ? 'unpacking' : { sent }),
          }),
        // The name was free before.
        async () =>
          !controller.signal.aborted &&
          isDuplicateModelName(modelListItems({ models: await api.getModels() }, 'models'), wanted),
      )
      setOpen(false)
      clear()
      pushToast(t('model.archive.imported'))
      void refreshModelsSilently()
    } catch (failure) {
      if (isAbortError(failure)) return warn(t('model.archive.importCancelled'))
      const notice = describeApiErrorNotice(failure)
      setError(notice)
      pushErrorToast(notice, { key: 'model-archive-import' })
    } finally {
      upload.current = null
      setPhase(null)
    }
  }

  return {
    isOpen,
    file,
    name,
    setName,
    error,
    phase,
    isDuplicate: phase === null && isDuplicateModelName(models, name),
    /** An import under way is shown as it is. */
    open() {
      if (!phase) clear()
      setOpen(true)
    },
    close() {
      if (phase) return
      setOpen(false)
      clear()
    },
    hide: () => setOpen(false),
    selectFile,
    submit,
    cancel: () => upload.current?.abort(),
  }
}

export type ModelArchiveImport = ReturnType<typeof useModelArchiveImport>
