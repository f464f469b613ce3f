import { DatabaseBackup } from 'lucide-react'
import { useEffect, useState } from 'react'
import {
  api,
  describeApiError,
  isUnanswered,
  readScreenAgain,
  subscribeResourceIndexRebuildRequired,
} from '../shared/api'
import { useActiveTaskNavigation } from '../shared/arms/activeTaskNavigation'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import { useNextStepFocus } from './useNextStepFocus'

/** Asks what to do about a resource index that the page could not heal by itself. */
export function ResourceIndexRecoveryMask() {
  const { guard: runningTask } = useActiveTaskNavigation()
  const [phase, setPhase] = useState<'hidden' | 'shown' | 'skipped'>('hidden')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  useEffect(
    () =>
      // Screens that look every second go on telling this, so it says nothing about the last attempt.
      subscribeResourceIndexRebuildRequired(() => setPhase((current) => (current === 'skipped' ? current : 'shown'))),
    [],
  )

  async function rebuild() {
    setBusy(true)
    setError('')
    try {
      await api.rebuildResourceIndex().catch(async (failure) => {
        // Where only the answer was lost, what needs the index can be read again.
        if (!isUnanswered(failure) || !(await api.getProjects().catch(() => null))) throw failure
      })
      // A new page would read everything as well, and lose what the operator has typed.
      readScreenAgain()
      setPhase((current) => (current === 'skipped' ? current : 'hidden'))
    } catch (failure) {
      console.error('[resource-index] rebuild failed', failure)
      setError(describeApiError(failure))
    } finally {
      setBusy(false)
    }
  }

  function skip() {
    console.warn('[resource-index] rebuild skipped for this app session')
    setPhase('skipped')
  }

  // It would lie over the stop of a running task, or over the question for an arm's release.
  return (
    phase === 'shown' && !runningTask && <RecoveryDialog busy={busy} error={error} onRebuild={rebuild} onSkip={skip} />
  )
}

interface RecoveryDialogProps {
  busy: boolean
  error: string
  onRebuild: () => void
  onSkip: () => void
}

function RecoveryDialog({ busy, error, onRebuild, onSkip }: RecoveryDialogProps) {
  const t = useT()
  const nextStep = useNextStepFocus(busy)
  return (
    <Modal
      className="index-recovery"
      title={
        <>
          <DatabaseBackup aria-hidden />
          <small aria-hidden>{t('resourceIndexRecovery.eyebrow')}</small>
          {t('resourceIndexRecovery.title')}
        </>
      }
      hint={t('resourceIndexRecovery.description')}
      dismissible={false}
      unasked
      onClose={() => {}}
      footer={
        <>
          <Button variant="secondary" onClick={onSkip}>
            {t('resourceIndexRecovery.skip')}
          </Button>
          <Button ref={nextStep} variant="primary" busy={busy} onClick={onRebuild}>
            {t(busy ? 'resourceIndexRecovery.rebuilding' : 'resourceIndexRecovery.rebuild')}
          </Button>
        </>
      }
    >
      <p className="notice">{t('resourceIndexRecovery.skipConsequence')}</p>
      {error && (
        <p className="notice" data-tone="bad" role="alert">
          {error}
        </p>
      )}
    </Modal>
  )
}
