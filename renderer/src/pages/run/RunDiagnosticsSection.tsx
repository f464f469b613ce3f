/*
 * Shows the diagnostics of one run in a fold: its connection, its log and, if it has a cloud
 * deployment, that deployment's details and logs. The local part is derived from the run on each
 * render, while cloud data is requested only when a button is clicked. The section creates one
 * async action and shares it with RunDeployment, so failures of local and cloud requests surface
 * through the same toast. Fetched cloud text lives in RunDeployment and is shown in a modal.
 */
import { Download, Eye } from 'lucide-react'
import { useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { type AsyncAction, useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Modal } from '../../shared/kit/Modal'
import { pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { RunConnectionLine } from './RunConnectionLine'
import { buildRunDiagnosticsViewModel, deploymentDetailText, deploymentLogText } from './runDiagnosticsViewModel'

/**
 * One shape for both details and logs, so that a single modal can show either.
 */
interface Inspection {
  title: string
  hint: string
  content: string
}

/** Why a run behaves as it does. It stays after the run's end. */
export function RunDiagnosticsSection({ run }: { run: JsonObject }) {
  const t = useT()
  // Its own: nothing about a run waits for a log of the cloud.
  const action = useAsyncAction()
  // Covers failures only. The exports announce their own success with a toast, and an inspection
  // needs none because its modal opens.
  useActionToastFeedback(action.errorNotice, '', { key: 'run-diagnostics-error' })
  const { account } = useCloudAccount()
  const { runId, meta, logPath, logText, deploymentId } = buildRunDiagnosticsViewModel(run)

  async function exportRunLogs() {
    // The toast depends on the result of action.run, so a failed download shows just the error
    // notice and never both.
    if (await action.run(() => api.downloadRunLogs(runId))) pushToast(t('device.diagnostics.exported'))
  }

  return (
    <details className="run-diagnostics">
      <summary>{t('run.detail.diagnostics')}</summary>
      <div>
        <RunConnectionLine run={run} />
        <code>{meta}</code>
        <div className="button-row">
          <Button variant="secondary" compact icon={<Download aria-hidden />} onClick={exportRunLogs}>
            {t('run.detail.localLogsExport')}
          </Button>
          {/* What is open of the cloud goes with its account. */}
          {deploymentId && <RunDeployment key={account} deploymentId={deploymentId} action={action} />}
        </div>
        {logPath && <code>log_path: {logPath}</code>}
        <pre>{logText || t('run.detail.logsEmpty')}</pre>
      </div>
    </details>
  )
}

/**
 * Whether the modal is open follows from inspection alone: null means closed. Closing throws the
 * text away, so the next click fetches it anew.
 */
function RunDeployment({ deploymentId, action }: { deploymentId: string; action: AsyncAction }) {
  const t = useT()
  const [inspection, setInspection] = useState<Inspection | null>(null)

  const inspectDeployment = () =>
    action.run(async () => {
      // The request comes before setInspection, so a failure leaves the state as it was and opens
      // no empty modal. An empty text is replaced by a message, which tells "nothing there" apart
      // from "not loaded".
      const content = deploymentDetailText(await api.getCloudInferenceDeployment(deploymentId))
      setInspection({
        title: t('run.detail.deploymentDetailTitle', { deploymentId }),
        hint: t('run.detail.deploymentDetailHint'),
        content: content || t('run.detail.deploymentDetailEmpty'),
      })
    })

  // Shared by viewing and exporting. It does not call action.run itself, because both callers
  // already run it inside theirs.
  const readDeploymentLogs = async () => deploymentLogText(await api.getCloudInferenceDeploymentLogs(deploymentId))

  const inspectDeploymentLogs = () =>
    action.run(async () => {
      const content = await readDeploymentLogs()
      setInspection({
        title: t('run.detail.deploymentLogsTitle', { deploymentId }),
        hint: t('run.detail.deploymentLogsHint'),
        content: content || t('run.detail.deploymentLogsEmpty'),
      })
    })

  async function exportDeploymentLogs() {
    // Reading and saving form one action, and the argument is awaited first, so a failed read
    // never reaches downloadText. A deployment 'abc' is saved as 'abc-deployment.log'. Unlike the
    // modal, the file gets the text as it is, without a message for an empty log.
    const exported = await action.run(async () =>
      api.downloadText(`${deploymentId}-deployment.log`, await readDeploymentLogs()),
    )
    if (exported) pushToast(t('run.detail.deploymentLogsExported'))
  }

  return (
    <>
      <Button variant="secondary" compact icon={<Eye aria-hidden />} onClick={inspectDeployment}>
        {t('run.detail.deploymentDetail')}
      </Button>
      <Button variant="secondary" compact icon={<Eye aria-hidden />} onClick={inspectDeploymentLogs}>
        {t('run.detail.deploymentLogs')}
      </Button>
      <Button variant="secondary" compact icon={<Download aria-hidden />} onClick={exportDeploymentLogs}>
        {t('run.detail.deploymentLogsExport')}
      </Button>
      {inspection && (
        <Modal
          title={inspection.title}
          hint={inspection.hint}
          size="wide"
          onClose={() => setInspection(null)}
          footer={
            <Button variant="secondary" onClick={() => setInspection(null)}>
              {t('common.close')}
            </Button>
          }
        >
          <pre>{inspection.content}</pre>
        </Modal>
      )}
    </>
  )
}
