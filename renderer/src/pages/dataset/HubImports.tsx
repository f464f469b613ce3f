import type { JsonObject } from '../../shared/api'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { DeliberateButton } from '../../shared/kit/Button'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { str } from '../../shared/records/record'
import { showActionError } from './dataActionFeedback'
import { hfJobId, hfJobMessage, hfJobPercent, hfJobStatus } from './dataViewModel'
import { cancelHubTransfer } from './hubTransfers'

/** The datasets that are on their way here. Those on their way to the hub show it on their cards. */
export function HubImports({ jobs }: { jobs: readonly JsonObject[] }) {
  return jobs.map((job) => <HubImport key={hfJobId(job)} job={job} />)
}

function HubImport({ job }: { job: JsonObject }) {
  const t = useT()
  const { busy, runResult } = useAsyncAction()
  const message = hfJobMessage(job, t('data.hf.waitingProgress'))

  async function cancel() {
    const result = await runResult(() => cancelHubTransfer(hfJobId(job)))
    if (!result.ok) showActionError(result.notice)
  }

  return (
    <section className="hub-import" aria-label={t('data.hf.importTitle')}>
      <p>
        <strong className="clamped">{str(job.dataset_name, str(job.repo_id, hfJobId(job)))}</strong>
        <small className="clamped">{message}</small>
      </p>
      <ProgressBar label={message} percent={hfJobPercent(job)} />
      {/* It can appear under the press that has closed the dialog. */}
      <DeliberateButton variant="secondary" compact busy={busy || hfJobStatus(job) === 'cancelling'} onClick={cancel}>
        {t('data.hf.cancelDownload')}
      </DeliberateButton>
    </section>
  )
}
