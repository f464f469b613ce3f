/*
 * Draws the dialog that puts a model into a Hugging Face repository and follows the upload. It
 * keeps no state: what it shows comes from share, and each press goes back there. The account
 * decides the body: a form once the session is ready, else the read error with a retry, else a
 * button to connect. The upload job, if there is one, is drawn below by ShareJob, from the same
 * share object.
 */
import { RefreshCw, Share2 } from 'lucide-react'
import { describeTaskError } from '../../shared/api'
import { HuggingFaceConnectModal } from '../../shared/HuggingFaceConnectModal'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { InlinePrefixedField } from '../../shared/kit/InlinePrefixedField'
import { ErrorNotice, Notice, ProductCheckboxField, ProductPreferenceRow, StatusBadge } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { jobProgress } from './gr00tReadiness'
import {
  hfRepoUrl,
  shareEnvironmentNamespace,
  shareEnvironmentReady,
  shareJobCancellationRequested,
  shareJobDisplayStatus,
  shareJobIsActive,
} from './shareJob'
import type { ModelShare } from './useModelShare'

/**
 * While updateExisting is set, the dialog is asking whether to overwrite. The button then gets
 * another key, so React mounts a new one and nothing the old one remembered of a press carries
 * over. The field loses its own submit, and the job panel gives way to the warning, so an earlier
 * upload does not stand beside the question. An active job disables the button, which keeps a
 * second upload from being sent from here.
 */
export function ModelShareModal({ share, busy }: { share: ModelShare; busy: boolean }) {
  const t = useT()
  const { job, account } = share
  // A null session has not been read yet: the connect button then shows as busy, unless
  // account.error takes its place.
  const { session } = account
  const ready = shareEnvironmentReady(session)
  const namespace = shareEnvironmentNamespace(session)
  // The connection dialog takes the place of this one instead of lying over it. useT stays above
  // this return, since hooks must run in the same order at each render.
  if (share.connecting) {
    return <HuggingFaceConnectModal onClose={share.cancelConnection} onConnected={share.connected} />
  }
  return (
    <Modal
      title={t('model.manage.shareTitle')}
      hint={account.error ? undefined : t(ready ? 'model.manage.shareHint' : 'model.manage.shareAuthHint')}
      onClose={share.close}
      footer={
        <>
          <Button variant="secondary" onClick={share.close}>
            {t('common.cancel')}
          </Button>
          {ready && (
            <DeliberateButton
              // What overwrites a repository stands where the first press was a moment ago.
              key={share.updateExisting ? 'update' : 'share'}
              variant="primary"
              icon={<Share2 aria-hidden />}
              disabled={busy || (job !== null && shareJobIsActive(job))}
              onClick={share.submit}
            >
              {t('model.share')}
            </DeliberateButton>
          )}
        </>
      }
    >
      {ready ? (
        <>
          <ProductPreferenceRow label="Hugging Face" value={`@${namespace}`} />
          <div className="field">
            <span className="field__label">{t('model.manage.repo')}</span>
            <InlinePrefixedField
              value={share.repoName}
              prefix={`${namespace}/`}
              label={t('model.manage.repo')}
              placeholder={t('model.manage.repoPlaceholder')}
              disabled={busy}
              autoFocus
              onChange={share.changeRepoName}
              // Only the button answers whether a repository may be overwritten.
              onSubmit={share.updateExisting ? undefined : share.submit}
            />
          </div>
          <ProductCheckboxField
            label={t('model.manage.private')}
            checked={share.isPrivate}
            disabled={busy}
            onChange={share.setPrivate}
          />
        </>
      ) : account.error ? (
        <>
          <ErrorNotice error={account.error} />
          <Button variant="secondary" icon={<RefreshCw aria-hidden />} onClick={account.read}>
            {t('common.refresh')}
          </Button>
        </>
      ) : (
        <Button variant="primary" busy={busy || session === null} onClick={share.connect}>
          {t('data.hf.configureSession')}
        </Button>
      )}
      {share.updateExisting && <Notice tone="warning">{t('model.manage.repoExistsConfirm')}</Notice>}
      {job && !share.updateExisting && <ShareJob job={job} share={share} busy={busy} />}
    </Modal>
  )
}

function ShareJob({ job, share, busy }: { job: JsonObject; share: ModelShare; busy: boolean }) {
  const t = useT()
  const active = shareJobIsActive(job)
  // Tied to active, so a job that has ended shows no cancelling notice even if a cancellation was
  // requested. While it holds, the cancel button is gone and the request cannot be repeated from
  // here.
  const cancelling = active && shareJobCancellationRequested(job)
  // At 0 an active job gets an indeterminate bar and an ended one gets none. At 40 the bar stands
  // at 40 in both cases, so a failed upload still shows how far it came.
  const percent = jobProgress(job)
  const error = describeTaskError(job)
  // Without an address the link is left out. The address also stands in for a job that names no
  // repository, and a dash stands in for both.
  const address = hfRepoUrl(job)
  return (
    <section className="model-job">
      <p>
        {t('model.manage.shareStatus')}
        <StatusBadge status={shareJobDisplayStatus(job, t)} />
      </p>
      <p>
        {t('model.manage.shareRepo')} <strong>{str(firstPresent(job, 'repo_id', 'repoId'), address || '—')}</strong>
      </p>
      {(percent > 0 || active) && (
        <ProgressBar label={t('model.manage.shareStatus')} percent={percent} indeterminate={percent === 0} />
      )}
      {share.observationError && <Notice tone="bad">{share.observationError}</Notice>}
      {error && (
        <Notice tone="bad">
          {t('model.manage.shareError')} · {error}
        </Notice>
      )}
      {cancelling && <Notice>{t('model.manage.shareCancellingNotice')}</Notice>}
      {address && (
        <a className="button" data-variant="secondary" href={address} target="_blank" rel="noopener noreferrer">
          {address}
        </a>
      )}
      {active && !cancelling && (
        <Button variant="danger" disabled={busy} onClick={share.cancelUpload}>
          {t('model.manage.shareCancel')}
        </Button>
      )}
    </section>
  )
}
