/*
 * Lays out the step in which ports are found and bound to arms: the scan button, a card for each
 * arm, the list of connections and the footer. What is bound, missing or next comes ready-made in
 * `step`; the code here derives only emphasis, notes and disabled states from it. A click goes up
 * through a callback, and the result returns as new props. The one thing handled locally is the
 * toast with a connection's hint.
 */
import { CircleHelp, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Button, IconButton } from '../../../shared/kit/Button'
import { EmptyState } from '../../../shared/kit/layout'
import { PanelCard } from '../../../shared/kit/PanelCard'
import { pushToast } from '../../../shared/kit/toast'
import { DeviceStepFooter } from '../steps/DeviceStepFooter'
import { DeviceStepHeading } from '../steps/DeviceStepHeading'
import { CanDriverNotice } from './CanDriverNotice'
import { DeviceArmCard } from './DeviceArmCard'
import type { ConnectionRow, PortsStepViewModel } from './portsStepViewModel'
import type { DeviceServoChip } from './useServoCheck'

interface DeviceConnectionSectionProps {
  /**
   * Supplies the arms and rows along with `bindingRole`, the arm whose port is to be bound next,
   * or null when none is waiting.
   */
  step: PortsStepViewModel
  family: DeviceGuideFamily
  servoChips: Record<DevicePortBindingRole, readonly DeviceServoChip[]>
  /**
   * Roles whose servos have been asked; an arm in this list may show its servo line even before
   * its cable has been looked for.
   */
  servoAskedRoles: readonly DevicePortBindingRole[]
  /** The arm whose servos are being asked. */
  servoCheckActiveRole: DevicePortBindingRole | null
  /**
   * Blocks scanning, binding, rebinding, servo checks, the guide and going on. Going back is not
   * tied to it.
   */
  busy: boolean
  /**
   * Blocks another scan, binding and the servo checks, but neither rebinding nor going on.
   */
  scanning: boolean
  /**
   * Shows the driver notice, takes the emphasis from the scan button and hides the "nothing found"
   * text, which would point to the wrong cause.
   */
  canDriverUnavailable: boolean
  footerAccessory: ReactNode
  onScan: () => void
  /**
   * Carries the port alone; the role it is bound to is settled by whoever handles the call.
   */
  onBind: (port: string) => void
  onRebind: (role: DevicePortBindingRole) => void
  onOpenServoCheck: (role: DevicePortBindingRole) => void
  onOpenGuide: () => void
  onBack: () => void
  onContinue: () => void
}

export function DeviceConnectionSection({
  step,
  family,
  servoChips,
  servoAskedRoles,
  servoCheckActiveRole,
  busy,
  scanning,
  canDriverUnavailable,
  footerAccessory,
  onScan,
  onBind,
  onRebind,
  onOpenServoCheck,
  onOpenGuide,
  onBack,
  onContinue,
}: DeviceConnectionSectionProps) {
  const t = useT()
  const { arms, rows, bindingRole, complete, missing, nothingFound } = step
  // A row can be in state 'bindable' and still not be ready. It stays in the list with a disabled
  // button, but does not count here: of two such rows with one ready, the length is 1.
  const bindable = rows.filter(({ state, canBind }) => state === 'bindable' && canBind)
  // Until there is something to bind, or a driver to install, and as long as an arm is without its cable.
  const scanIsNext = !canDriverUnavailable && (missing || (bindingRole !== null && bindable.length === 0))
  // A setup with a single arm is worded for the follower.
  const followerOnly = arms.length === 1
  // One arm has no order to keep, and an arm without its cable is not "bound" to anyone who reads it.
  const bound = complete && !missing
  // Only a choice of wording; whether it appears at all depends on `bound` in the next line.
  const boundNote = followerOnly ? 'device.ports.bindingCompleteFollower' : 'device.ports.bindingComplete'
  // Ends as a text key or false, and false shows nothing. With two arms and `bindingRole` 'leader'
  // it is the pending note; with one arm still to bind it is false; with no role left it is
  // `boundNote`, provided that no cable is missing.
  const note = bindingRole ? !followerOnly && 'device.ports.bindingPending' : bound && boundNote
  return (
    <>
      <section className="device-step">
        <DeviceStepHeading
          title={t(step.canTransport ? 'device.ports.scannedCanTitle' : 'device.ports.scannedTitle')}
          hint={t(step.hint)}
          failed={missing}
        >
          <Button
            variant={scanIsNext ? 'primary' : 'secondary'}
            icon={<RefreshCw aria-hidden />}
            busy={scanning}
            disabled={busy || scanning}
            onClick={onScan}
          >
            {t('device.ports.reScan')}
          </Button>
        </DeviceStepHeading>
        {canDriverUnavailable && <CanDriverNotice busy={busy} />}
        <div className="device-ports">
          {arms.map((arm) => (
            <DeviceArmCard
              key={arm.role}
              arm={arm}
              family={family}
              servoChips={servoChips[arm.role]}
              servosAsked={servoAskedRoles.includes(arm.role)}
              waiting={arm.role === bindingRole}
              otherArmIsChecked={servoCheckActiveRole !== null && servoCheckActiveRole !== arm.role}
              busy={busy}
              scanning={scanning}
              onRebind={onRebind}
              onOpenServoCheck={onOpenServoCheck}
            />
          ))}
          <PanelCard className="device-ports__found">
            {rows.length > 0 && (
              <ul>
                {rows.map((row) => (
                  <ConnectionListRow
                    key={row.key}
                    row={row}
                    isOnlyChoice={bindable.length === 1}
                    bindingRole={bindingRole}
                    busy={busy || scanning}
                    onBind={onBind}
                  />
                ))}
              </ul>
            )}
            {nothingFound && !canDriverUnavailable && <EmptyState title={t(nothingFound)} />}
            {note && <p className="device-ports__note">{t(note)}</p>}
          </PanelCard>
        </div>
      </section>
      <DeviceStepFooter
        backAction={{ label: t('common.back'), onClick: onBack }}
        leadingAccessory={footerAccessory}
        secondary={
          <button type="button" className="device-link" disabled={busy} onClick={onOpenGuide}>
            {t('device.ports.connectionGuide')}
          </button>
        }
        primaryAction={{
          label: t('device.model.nextShort'),
          onClick: onContinue,
          disabled: busy || !complete,
        }}
        quiet={missing}
      />
    </>
  )
}

/**
 * One found or bound connection, together with what its button needs to know about the whole list.
 */
interface ConnectionListRowProps {
  row: ConnectionRow
  /**
   * True when exactly one connection can be bound, which makes the button primary. With none or
   * several it stays secondary, so that no port is favoured over another.
   */
  isOnlyChoice: boolean
  /**
   * Picks the wording of the bind button; anything but 'leader' reads as the follower.
   */
  bindingRole: DevicePortBindingRole | null
  /**
   * Already includes `scanning`, as the parent joins the two before passing them down.
   */
  busy: boolean
  onBind: (port: string) => void
}

/**
 * The row's state decides its right side: 'bindable' gets a button, 'leader' and 'follower' get a
 * badge, and 'other' gets neither, but a line saying that something must be unbound first.
 */
function ConnectionListRow({ row, isOnlyChoice, bindingRole, busy, onBind }: ConnectionListRowProps) {
  const t = useT()

  // Reached only from the help button, which needs both a description and a hint, so neither half
  // of the message is empty.
  function showHint() {
    // The code and error name are the same for all rows; the texts and `row.detail` tell which
    // connection is meant.
    pushToast(`${row.description}：${row.statusHint}`, 'error', {
      code: 2203,
      errorName: 'device.can.connection_failed',
      debugMessage: row.detail,
    })
  }

  // The value is printed apart only where it differs from the label, so a port without a name of
  // its own is not shown twice. A badge is good only if the bound port was also found; otherwise
  // it stays neutral.
  return (
    <li className="device-ports__row">
      <div>
        <strong>{row.label}</strong>
        {row.label !== row.value && <small>{row.value}</small>}
        {row.description && <span data-failed={!row.canBind}>{row.description}</span>}
        {row.state === 'other' && <small>{t('device.ports.unbindToBind')}</small>}
      </div>
      {row.description && row.statusHint && (
        <IconButton icon={<CircleHelp aria-hidden />} label={row.statusHint} onClick={showHint} />
      )}
      {row.state === 'bindable' && (
        <Button
          variant={isOnlyChoice ? 'primary' : 'secondary'}
          disabled={busy || !row.canBind}
          onClick={() => onBind(row.value)}
        >
          {t(bindingRole === 'leader' ? 'device.ports.bindLeader' : 'device.ports.bindFollower')}
          <span className="visually-hidden"> · {row.value}</span>
        </Button>
      )}
      {(row.state === 'leader' || row.state === 'follower') && (
        <span className="status-badge" data-tone={row.found ? 'good' : 'neutral'}>
          {t('device.ports.boundShort')}
        </span>
      )}
    </li>
  )
}
