/*
 * Dialog for choosing a model archive, naming it and following its import. The import itself, with
 * file, name, phase and error, is held by the archive object that is passed in; the dialog only
 * draws it and passes input back. A null phase means the form can be edited, any other locks the
 * form and swaps the buttons.
 */
import { FileArchive } from 'lucide-react'
import { useId, useRef } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { submitOnEnter } from '../../shared/kit/keyboard'
import { ErrorNotice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { modelArchiveFileSize } from './modelRecord'
import type { ModelArchiveImport } from './useModelArchiveImport'

export function ModelArchiveImportModal({ archive }: { archive: ModelArchiveImport }) {
  const t = useT()
  // Generated ids tie the label and the duplicate message to the name field without clashing with
  // others on the page.
  const nameId = useId()
  const errorId = useId()
  // The file input is hidden, and the visible button opens it by a click through this ref.
  const picker = useRef<HTMLInputElement>(null)
  const { file, name, phase, isDuplicate } = archive
  // The phase is an object only while a sent fraction is known, and typeof null is 'object' too,
  // hence the second check. The fraction is held between 0 and 1 before rounding: 0.456 gives 46,
  // and 1.2 gives 100.
  const sentPercent = typeof phase === 'object' && phase ? Math.round(100 * Math.min(1, Math.max(0, phase.sent))) : null
  const progressText =
    sentPercent === null ? t('model.archive.importing') : `${t('model.archive.uploading')} ${sentPercent}%`
  // While a phase is set the dialog is not dismissible and can only be hidden. Cancelling is
  // offered just as long as there is a sent percentage; after that the import can no longer be
  // stopped from here.
  return (
    <Modal
      title={t('model.archive.importTitle')}
      hint={t('model.archive.importHint')}
      dismissible={phase === null}
      onClose={archive.close}
      footer={
        phase ? (
          <>
            {sentPercent !== null && (
              <Button variant="secondary" onClick={archive.cancel}>
                {t('model.archive.cancelImport')}
              </Button>
            )}
            <Button variant="primary" onClick={archive.hide}>
              {t('model.archive.background')}
            </Button>
          </>
        ) : (
          <>
            <Button variant="secondary" onClick={archive.close}>
              {t('common.cancel')}
            </Button>
            <Button variant="primary" disabled={!file || !name.trim() || isDuplicate} onClick={archive.submit}>
              {t('model.archive.import')}
            </Button>
          </>
        )
      }
    >
      {archive.error && <ErrorNotice error={archive.error} />}
      <div className="field">
        <label className="field__label" htmlFor={nameId}>
          {t('model.manage.name')}
        </label>
        <input
          id={nameId}
          type="text"
          value={name}
          maxLength={80}
          disabled={phase !== null}
          data-autofocus
          aria-invalid={isDuplicate}
          aria-describedby={isDuplicate ? errorId : undefined}
          onChange={(event) => archive.setName(event.currentTarget.value)}
          onKeyDown={(event) => submitOnEnter(event, archive.submit)}
        />
        {isDuplicate && (
          <p id={errorId} className="model-field__error" role="alert">
            {t('common.nameDuplicate')}
          </p>
        )}
      </div>
      <input
        ref={picker}
        type="file"
        accept=".zip,application/zip"
        hidden
        onChange={(event) => {
          // An empty choice passes undefined on. The file has to be read before the value is
          // cleared, since clearing also empties the list of files.
          archive.selectFile(event.currentTarget.files?.[0])
          // So that the same file can be chosen again.
          event.currentTarget.value = ''
        }}
      />
      <button type="button" className="file-choice" disabled={phase !== null} onClick={() => picker.current?.click()}>
        <FileArchive aria-hidden />
        <strong>{file?.name ?? t('model.archive.chooseFile')}</strong>
        <small>{file ? modelArchiveFileSize(file.size) : t('model.archive.chooseFileHint')}</small>
      </button>
      {phase && (
        <div className="model-job">
          <ProgressBar label={progressText} percent={sentPercent} />
          <p>{progressText}</p>
        </div>
      )}
    </Modal>
  )
}
