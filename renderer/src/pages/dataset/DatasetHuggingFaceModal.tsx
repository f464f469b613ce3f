/*
 * Draws the dialogs for importing a dataset from Hugging Face and uploading one to it. Form
 * values, session, transfers and the actions all live in the hub workspace; the components here
 * read it and call its handlers, so a dialog can vanish and return without losing input. Import
 * and upload share one frame and differ in their fields, while inspection result and transfer
 * progress follow below for both. Without a connection the fields are covered by a button that
 * leads to the token dialog.
 */
import { Cloud, Download, Eye, RefreshCw, Share2 } from 'lucide-react'
import { useId } from 'react'
import { HuggingFaceConnectModal } from '../../shared/HuggingFaceConnectModal'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton, IconButton } from '../../shared/kit/Button'
import { InlinePrefixedField } from '../../shared/kit/InlinePrefixedField'
import { submitOnEnter } from '../../shared/kit/keyboard'
import { ErrorNotice, Notice, ProductCheckboxField, ProductField, StatusBadge } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { WindowsLongPathRemedyModal } from '../../shared/WindowsLongPathRemedyModal'
import type { HuggingFaceWorkspace } from './useDatasetHuggingFaceWorkspace'

/**
 * The token dialog takes the place of the main one instead of lying over it. hub.isOpen stays
 * untouched meanwhile, so closing the token dialog brings the main one back with its form. The
 * long path remedy does not depend on either and can appear together with the main dialog.
 */
export function DatasetHuggingFace({ hub }: { hub: HuggingFaceWorkspace }) {
  const { token, remedy } = hub
  return (
    <>
      {hub.isOpen && !token.isOpen && <DatasetHuggingFaceModal hub={hub} />}
      {remedy.isOpen && <WindowsLongPathRemedyModal onClose={remedy.close} onRemedyApplied={remedy.applied} />}
      {token.isOpen && <HuggingFaceConnectModal onClose={token.close} onConnected={token.connected} />}
    </>
  )
}

function DatasetHuggingFaceModal({ hub }: { hub: HuggingFaceWorkspace }) {
  const t = useT()
  const { mode, form, viewModel, session, busy, error } = hub
  // needsConnection covers the fields with the connect button and locks the dialog; active means a
  // transfer is running, which turns the submit button into cancel.
  const { active, canSubmit, needsConnection } = viewModel
  const isImport = mode === 'import'
  // Inert takes the fields out of reach of pointer and keyboard, not just of sight, both without a
  // connection and after a session error. The retry button stands outside that block and therefore
  // stays usable. The keys 'cancel', 'update' and 'submit' make React mount a new button at each
  // change of meaning, so no state of the previous button carries over to the next.
  return (
    <Modal
      title={t(isImport ? 'data.hf.importTitle' : 'data.hf.uploadTitle')}
      hint={isImport && needsConnection ? t('data.hf.hint') : undefined}
      onClose={hub.close}
      locked={needsConnection}
      footer={
        <>
          <Button variant="secondary" onClick={hub.close}>
            {t('common.close')}
          </Button>
          {active ? (
            <DeliberateButton
              key="cancel"
              variant="secondary"
              disabled={busy}
              onClick={isImport ? hub.cancelImport : hub.cancelUpload}
            >
              {t(isImport ? 'data.hf.cancelDownload' : 'data.hf.cancelUpload')}
            </DeliberateButton>
          ) : (
            <DeliberateButton
              // What publishes, overwrites or cancels stands where another of them was pressed a moment ago.
              key={form.updateExisting ? 'update' : 'submit'}
              variant="primary"
              icon={isImport ? <Download aria-hidden /> : <Share2 aria-hidden />}
              busy={busy}
              disabled={!canSubmit}
              onClick={hub.submit}
            >
              {t(isImport ? 'data.hf.import' : form.updateExisting ? 'data.hf.confirmUpdate' : 'data.hf.upload')}
            </DeliberateButton>
          )}
        </>
      }
    >
      {!isImport && (
        <p className="hub-source">
          {t('data.field.datasetName')}
          <strong className="clamped" title={form.datasetName}>
            {form.datasetName || t('data.hf.datasetFallback')}
          </strong>
        </p>
      )}
      {session.error && (
        <div className="dataset-unread">
          <ErrorNotice error={session.error} />
          <Button variant="secondary" icon={<RefreshCw aria-hidden />} onClick={session.retry}>
            {t('common.refresh')}
          </Button>
        </div>
      )}
      <div className="hub-form">
        <div className="hub-form__fields" inert={needsConnection || session.error !== ''}>
          {isImport ? <ImportFields hub={hub} /> : <UploadFields hub={hub} />}
        </div>
        {needsConnection && (
          <div className="hub-form__mask">
            <Button variant="secondary" data-autofocus disabled={busy || active} onClick={hub.token.open}>
              {t('data.hf.configureSession')}
            </Button>
          </div>
        )}
      </div>
      {!isImport && form.updateExisting && <Notice tone="warning">{t('data.hf.repoExistsConfirm')}</Notice>}
      <HuggingFaceInspection hub={hub} />
      <HuggingFaceTransfer hub={hub} />
      {error && <ErrorNotice error={error} />}
    </Modal>
  )
}

/**
 * The name is typed without its owner: a namespace of lab shows lab/ in front of the field, and
 * without a namespace there is no prefix. While updateExisting is set, Enter has no handler, so
 * overwriting takes a press of the footer button.
 */
function UploadFields({ hub }: { hub: HuggingFaceWorkspace }) {
  const t = useT()
  const { form, viewModel } = hub
  return (
    <>
      <div className="field">
        <span className="field__label">{t('data.hf.repoName')}</span>
        <InlinePrefixedField
          value={form.repoId}
          prefix={viewModel.namespace && `${viewModel.namespace}/`}
          label={t('data.hf.repoName')}
          placeholder={t('data.hf.uploadRepoPlaceholder')}
          disabled={viewModel.active}
          autoFocus
          onChange={hub.changeRepository}
          // Only the button answers whether a repository may be overwritten.
          onSubmit={form.updateExisting ? undefined : hub.submit}
        />
      </div>
      <ProductCheckboxField
        label={t('data.hf.privateRepo')}
        checked={form.privateRepo}
        disabled={viewModel.active}
        onChange={(privateRepo) => hub.change({ privateRepo })}
      />
    </>
  )
}

/**
 * Repository, local name and revision for a download. Enter submits from all three fields, just as
 * the footer button does, and a running transfer disables them.
 */
function ImportFields({ hub }: { hub: HuggingFaceWorkspace }) {
  const t = useT()
  const repositoryId = useId()
  // Generated ids keep label, input and error message tied together even if the form is on the
  // page more than once.
  const errorId = useId()
  const { form, viewModel, busy } = hub
  const { active, datasetNameError } = viewModel
  // The inspect button needs more than blanks: an id of two spaces trims to nothing and leaves it
  // disabled. The name field refers to the error's id only while that paragraph is drawn, as the
  // reference would otherwise lead nowhere. The repository goes through changeRepository, the
  // other two fields through the general change.
  return (
    <>
      <div className="field">
        <label className="field__label" htmlFor={repositoryId}>
          {t('data.hf.repoId')}
        </label>
        <div className="field-row">
          <input
            id={repositoryId}
            type="text"
            value={form.repoId}
            placeholder={t('data.hf.repoPlaceholder')}
            disabled={active}
            data-autofocus
            onChange={(event) => hub.changeRepository(event.currentTarget.value)}
            onKeyDown={(event) => submitOnEnter(event, hub.submit)}
          />
          <IconButton
            icon={<Eye aria-hidden />}
            label={t('data.hf.inspect')}
            title={t('data.hf.inspectTooltip')}
            disabled={busy || active || !form.repoId.trim()}
            onClick={hub.inspectTarget}
          />
        </div>
      </div>
      <ProductField label={t('data.field.datasetName')}>
        <input
          type="text"
          value={form.datasetName}
          placeholder={t('data.hf.localNamePlaceholder')}
          disabled={active}
          aria-invalid={datasetNameError !== ''}
          aria-describedby={datasetNameError ? errorId : undefined}
          onChange={(event) => hub.change({ datasetName: event.currentTarget.value })}
          onKeyDown={(event) => submitOnEnter(event, hub.submit)}
        />
      </ProductField>
      {datasetNameError && (
        <p id={errorId} className="field-error" role="alert">
          {datasetNameError}
        </p>
      )}
      <ProductField label={t('data.hf.revision')}>
        <input
          type="text"
          value={form.revision}
          placeholder={t('data.hf.revisionPlaceholder')}
          disabled={active}
          onChange={(event) => hub.change({ revision: event.currentTarget.value })}
          onKeyDown={(event) => submitOnEnter(event, hub.submit)}
        />
      </ProductField>
    </>
  )
}

/**
 * Shows what inspecting the repository has found. Without conflicts the notice is good; conflicts
 * a and b make it a warning that lists them as "a, b".
 */
function HuggingFaceInspection({ hub }: { hub: HuggingFaceWorkspace }) {
  const t = useT()
  const { inspection } = hub.viewModel
  // Null as long as there is no result to show.
  if (!inspection) return null
  const { repoId, repoUrl, conflicts } = inspection
  return (
    <Notice tone={conflicts.length > 0 ? 'warning' : 'good'}>
      <strong>{repoId}</strong>
      <span>{repoUrl}</span>
      <span>
        {conflicts.length > 0 ? t('data.hf.conflicts', { values: conflicts.join(', ') }) : t('data.hf.noConflicts')}
      </span>
    </Notice>
  )
}

/**
 * Shows one transfer at a time, and a download goes before an upload if the view model has both.
 */
function HuggingFaceTransfer({ hub }: { hub: HuggingFaceWorkspace }) {
  const t = useT()
  const { download, upload } = hub.viewModel
  if (download) {
    // A bar needs either a known percentage or a running job. Null while active gives a waiting
    // bar, null after the end gives none, and a job that ended at 100 keeps its full bar. An error
    // takes the place of the message.
    const { id, status, percent, active, message, error } = download
    return (
      <section className="hub-transfer">
        <p>
          {t('data.hf.downloadJob', { id })} <StatusBadge status={status} />
        </p>
        {(percent !== null || active) && <TransferBar percent={percent} />}
        {error ? <ErrorNotice error={error} /> : <p>{message}</p>}
        {active && <small>{t('data.hf.downloadBackgroundActive')}</small>}
      </section>
    )
  }
  if (!upload) return null
  // The hint that the upload goes on in the background disappears as soon as cancelling begins,
  // although the job still counts as active then. The link depends on repoUrl alone, not on the
  // status.
  const { id, status, percent, active, cancelling, error, repoName, repoUrl } = upload
  return (
    <section className="hub-transfer">
      <p>
        {t('data.hf.uploadJob', { id })} <StatusBadge status={status} />
      </p>
      <p>
        {t('data.hf.target')} <strong>{repoName}</strong>
      </p>
      {(percent !== null || active) && <TransferBar percent={percent} />}
      <ErrorNotice error={error} />
      {active && !cancelling && <small>{t('data.hf.backgroundActive')}</small>}
      {repoUrl && (
        <a className="button" data-variant="secondary" href={repoUrl} target="_blank" rel="noopener noreferrer">
          <Cloud aria-hidden />
          {t('data.hf.openRepo')}
        </a>
      )}
    </section>
  )
}

/**
 * Null means that no progress is known yet, which differs from 0: null is labelled as waiting, 0
 * as "0 %". The bar receives the null as well, so it can tell the two apart.
 */
function TransferBar({ percent }: { percent: number | null }) {
  const t = useT()
  const label = percent === null ? t('data.hf.waitingProgress') : `${percent} %`
  return <ProgressBar label={label} percent={percent} />
}
