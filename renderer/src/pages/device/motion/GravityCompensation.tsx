/*
 * Holds the two faces of gravity compensation: a card that offers it together with a diagnostic,
 * and a panel that is shown while it runs. The teleop section swaps one for the other by the state
 * of the arms. Both only read the runtime and call its functions, so a press becomes visible when
 * the runtime passes new state down.
 */
import { CircleAlert, CircleCheck, Download, Play, Stethoscope } from 'lucide-react'
import { ARM_TONES } from '../../../shared/arms/armTones'
import { deviceWorkflowStatusLabel, gravityCompensationWorkflowState } from '../../../shared/device/workflowRecords'
import { useT } from '../../../shared/i18n'
import { DeliberateButton, IconButton } from '../../../shared/kit/Button'
import { PanelCard } from '../../../shared/kit/PanelCard'
import { ArmsPanel } from './ArmsPanel'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'
import type { SetupWork } from './useSetupWork'

/** Shown while the follower carries its own weight. */
export function GravityCompensationPanel({ arms }: { arms: SetupWork }) {
  const t = useT()
  const session = gravityCompensationWorkflowState(arms.tasks.gravity)
  // What this screen has asked for goes before what the session reports, so a press shows at once.
  // Stopping goes before starting: with both set, the operator reads 'stopping'.
  const state = arms.stopping ? 'stopping' : arms.starting ? 'starting' : session
  return (
    <ArmsPanel
      state={{
        tone: ARM_TONES.live,
        label: t('device.gravity.productTitle'),
        detail: deviceWorkflowStatusLabel(state, t),
      }}
      unobserved={arms.observationErrors.gravity}
      stop={{ label: t('device.gravity.stop'), stopping: arms.stopping, onStop: arms.stop }}
    />
  )
}

/**
 * Indexed directly by gravity.diagnostic, so each value of it needs an entry; a missing one would
 * make the destructuring in the card throw. The const assertion keeps the labels as literal keys
 * for the translator.
 */
const DIAGNOSTICS = {
  none: { label: 'device.gravity.diagnose', icon: <Stethoscope aria-hidden /> },
  running: { label: 'device.gravity.diagnosing', icon: <Stethoscope aria-hidden /> },
  passed: { label: 'device.gravity.diagnosticSuccess', icon: <CircleCheck aria-hidden /> },
  failed: { label: 'device.gravity.diagnosticFailed', icon: <CircleAlert aria-hidden /> },
} as const

/** Offers the operator to move a K330 DM follower by hand. */
export function GravityCompensationCard({ runtime: { gravity, busy } }: { runtime: DeviceRuntimeWorkflow }) {
  const t = useT()
  const { label, icon } = DIAGNOSTICS[gravity.diagnostic]
  // Logs are offered after either outcome, but not before a diagnostic or while one runs.
  const isDiagnosed = gravity.diagnostic === 'passed' || gravity.diagnostic === 'failed'
  return (
    <PanelCard className="gravity-card">
      <div>
        <h2>{t('device.gravity.productTitle')}</h2>
        <p>{t('device.gravity.productHint')}</p>
      </div>
      <div className="gravity-card__actions">
        <IconButton
          icon={icon}
          label={t(label)}
          busy={gravity.diagnostic === 'running'}
          disabled={busy}
          onClick={gravity.runDiagnostic}
        />
        {isDiagnosed && (
          <IconButton
            icon={<Download aria-hidden />}
            label={t('device.gravity.downloadDiagnosticLogs')}
            disabled={busy}
            onClick={gravity.downloadLogs}
          />
        )}
        <DeliberateButton variant="secondary" icon={<Play aria-hidden />} disabled={busy} onClick={gravity.start}>
          {t('device.gravity.start')}
        </DeliberateButton>
      </div>
    </PanelCard>
  )
}
