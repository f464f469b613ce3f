/*
 * Starts gravity compensation through the shared arms work and runs a separate probe that says
 * whether it can work. A start passes through `arms.start`, which handles its errors, while the
 * probe keeps its own state here and reports trouble as a toast. Both refuse to begin while
 * `action` is busy, but the probe does not mark `action` as busy itself.
 */
import { useState } from 'react'
import { api, describeApiErrorNotice, describeTaskErrorNotice } from '../../../shared/api'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../../shared/kit/toast'
import { asRecord } from '../../../shared/records/record'
import type { SetupWork } from './useSetupWork'

/**
 * One key for the toast lets a new probe take away the notice of the one before.
 */
const DIAGNOSTIC_TOAST_KEY = 'device:gravity-diagnostic'

export type GravityDiagnostic = 'none' | 'running' | 'passed' | 'failed'

/** Lets the follower carry its own weight, so that the operator can move it by hand. */
export function useGravityWorkflow(action: AsyncAction, arms: SetupWork) {
  const t = useT()
  const [diagnostic, setDiagnostic] = useState<GravityDiagnostic>('none')

  async function start() {
    // Work that still has the arms must end first; a second press during a start is dropped
    // without a message.
    if (action.busy || !arms.atRest) return
    await arms.start('device-gravity', async () => {
      const session = await arms.gravity.start(api.startGravityCompensation)
      // What its record tells of a failure is shown by itself.
      if (session && arms.gravity.task.isOver(session) && !session.error)
        throw new Error(t('device.gravity.startFailed'))
    })
  }

  async function runDiagnostic() {
    // The probe runs outside `action`, so its own state has to keep a second one from starting
    // beside it.
    if (action.busy || diagnostic === 'running') return
    setDiagnostic('running')
    dismissToast(DIAGNOSTIC_TOAST_KEY)
    // Both outcomes take the same shape, so a failed request ends as 'failed' and never leaves the
    // state at 'running'. An answer without `ok: true` counts as failed, too.
    const { ok, notice } = await api.getGravityCompensationProbe().then(
      (answer) => ({ ok: asRecord(answer).ok === true, notice: describeTaskErrorNotice(asRecord(answer).error) }),
      (error) => ({ ok: false, notice: describeApiErrorNotice(error) }),
    )
    if (notice) pushErrorToast(notice, { key: DIAGNOSTIC_TOAST_KEY })
    setDiagnostic(ok ? 'passed' : 'failed')
  }

  const downloadLogs = () =>
    action.run(api.downloadGravityCompensationDiagnosticLogs, t('device.gravity.diagnosticLogsDownloaded'))

  return { start, diagnostic, runDiagnostic, downloadLogs }
}
