/*
 * Draws a dialog from the state and callbacks that its caller passes in, and keeps no state of its
 * own. Readiness decides the check list, the notice and which footer button stands out; the
 * session decides the Hugging Face row; the preparation job fills the status, text and progress at
 * the bottom. While a connection is being made, the connect dialog takes the place of this one.
 */
import { Check, Minus } from 'lucide-react'
import { describeTaskError } from '../../shared/api'
import { HuggingFaceConnectModal } from '../../shared/HuggingFaceConnectModal'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Notice, ProductPreferenceRow, StatusBadge } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { str } from '../../shared/records/record'
import { gr00tChecks, gr00tPrepareStatus, gr00tReady, jobProgress } from './gr00tReadiness'
import type { Gr00tPreparation } from './useGr00tPreparation'

interface ModelGr00tPreparationModalProps {
  gr00t: Gr00tPreparation
  busy: boolean
  /**
   * Stands beside readiness: the start button needs both, and also that nothing is busy.
   */
  canTrain: boolean
  onStartTraining: () => void
}

export function ModelGr00tPreparationModal({
  gr00t,
  busy,
  canTrain,
  onStartTraining,
}: ModelGr00tPreparationModalProps) {
  const t = useT()
  const { readiness, preparation, session } = gr00t
  // One verdict drives the weight of the prepare button, the lock on the start button and the tone
  // of the notice, so these cannot disagree.
  const ready = gr00tReady(readiness)
  // Returns one dialog or the other, so the two are not stacked. It must stay below useT, or the
  // number of hooks would change when connecting flips.
  if (gr00t.connecting) {
    return <HuggingFaceConnectModal onClose={gr00t.cancelConnection} onConnected={gr00t.connected} />
  }
  // A session that has not been read counts as not connected too: the row then says unknown
  // instead of disconnected, but still offers to connect.
  const connected = session?.connected === true
  return (
    <Modal
      title={t('model.gr00t.prepareTitle')}
      hint={t('model.gr00t.prepareHint')}
      onClose={gr00t.close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={gr00t.refresh}>
            {t('model.gr00t.refresh')}
          </Button>
          <Button variant={ready ? 'secondary' : 'primary'} disabled={busy} onClick={gr00t.prepare}>
            {t('model.gr00t.prepare')}
          </Button>
          <Button variant="primary" disabled={busy || !canTrain || !ready} onClick={onStartTraining}>
            {t('model.gr00t.startTraining')}
          </Button>
        </>
      }
    >
      <ul className="gr00t-checks">
        {gr00tChecks(readiness).map(({ label, ready: isReady }) => (
          <li key={label} data-ready={isReady}>
            {isReady ? <Check aria-hidden /> : <Minus aria-hidden />}
            {t(label)}
            <span>{t(isReady ? 'status.ready' : 'status.pending')}</span>
          </li>
        ))}
      </ul>
      {gr00t.observationError && <Notice tone="bad">{gr00t.observationError}</Notice>}
      {gr00t.readinessError && <Notice tone="bad">{gr00t.readinessError}</Notice>}
      {readiness && (
        <Notice tone={ready ? 'good' : 'neutral'}>{t(ready ? 'model.gr00t.ready' : 'model.gr00t.notReady')}</Notice>
      )}
      <ProductPreferenceRow label="Hugging Face">
        <strong>
          {connected
            ? `@${str(session.namespace, t('settings.hf.connectedStatus'))}`
            : t(session ? 'settings.hf.disconnectedStatus' : 'common.unknown')}
        </strong>
        {!connected && (
          <Button variant="secondary" disabled={busy} onClick={gr00t.connect}>
            {t('settings.hf.connect')}
          </Button>
        )}
      </ProductPreferenceRow>
      <section className="model-job">
        <p>
          <strong>{t('model.gr00t.prepareStatus')}</strong>
          <StatusBadge status={gr00tPrepareStatus(preparation) || t('status.idle')} />
        </p>
        <p>{describeTaskError(preparation, gr00t.detail || t('data.hf.waitingProgress'))}</p>
        <ProgressBar label={t('model.gr00t.prepareStatus')} percent={jobProgress(preparation)} />
      </section>
    </Modal>
  )
}
