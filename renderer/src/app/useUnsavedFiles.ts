import { useEffect } from 'react'
import { t } from '../shared/i18n'
import { pushErrorToast, savedFileToastKey } from '../shared/kit/toast'

/** Tells of a file that the page handed over and that did not reach the disk. */
export function useUnsavedFiles(): void {
  useEffect(
    () =>
      window.webui?.onFileNotSaved?.(({ name }) =>
        pushErrorToast(t('desktop.fileNotSaved', { name }), { key: savedFileToastKey(name) }),
      ),
    [],
  )
}
