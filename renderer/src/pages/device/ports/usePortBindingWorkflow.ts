import { useEffect, useEffectEvent, useState } from 'react'
import { api } from '../../../shared/api'
import { trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import { deviceListItems } from '../../../shared/device/bindingCandidates'
import { type DevicePortBindingRole, devicePortBindingTransport } from '../../../shared/device/deviceGuide'
import { deviceCanGuidance, socketCanEnsureConfirmed } from '../../../shared/device/guidance'
import {
  normalizeDeviceSetupDraft,
  setupLeaderType,
  setupRobotPort,
  setupRobotType,
} from '../../../shared/device/setup'
import { type AsyncAction, useAsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { useActionToastFeedback } from '../../../shared/kit/toast'
import type { JsonObject } from '../../../shared/records/record'
import { clearPortBindingDraftRole, portBindingMutationConfirmed } from '../steps/deviceBindingDraft'
import type { SetupSaves } from '../steps/useSetupSaves'
import { armRoles, armTransports, boundPort, buildPortsStep } from './portsStepViewModel'

interface PortBindingOptions {
  action: AsyncAction
  saves: SetupSaves
  projectId: string
  setup: JsonObject
  /** Read with the page, for arms that need a CAN adapter. */
  canRuntime: unknown
  followerOnly: boolean
  /** The operator looks at the arms' connections, and nothing else has the arms. */
  shown: boolean
}

/** Finds the arms' connections and binds each to its arm. */
export function usePortBindingWorkflow({
  action,
  saves,
  projectId,
  setup,
  canRuntime,
  followerOnly,
  shown,
}: PortBindingOptions) {
  const t = useT()
  // Apart from the screen's other actions: a scan that hangs holds nothing back that does not need it.
  const scanAction = useAsyncAction()
  useActionToastFeedback(shown ? scanAction.errorNotice : null, null, { key: 'device:port-scan' })
  const [serialScan, setSerialScan] = useState<{ arms: string; ports: readonly unknown[] } | null>(null)
  const [canScan, setCanScan] = useState<{ runtime: unknown; interfaces: unknown } | null>(null)

  // What was found for other arms says nothing about these.
  const arms = `${setupRobotType(setup)} ${setupLeaderType(setup)}`
  const serialPorts = serialScan?.arms === arms ? serialScan.ports : null
  const step = buildPortsStep(setup, followerOnly, { serialPorts, canInterfaces: canScan?.interfaces ?? null }, t)
  const { pcanUnavailable } = deviceCanGuidance({
    setup,
    canRuntime: canScan?.runtime ?? canRuntime,
    canInterfaces: canScan?.interfaces,
  })

  // A cable may have been pulled since the last look, and with nothing bound there is none to miss.
  const look = useEffectEvent(() => {
    if (armRoles(followerOnly).some((role) => boundPort(setup, role))) void scanAnew()
  })
  useEffect(() => {
    if (shown) look()
  }, [shown])

  async function scan() {
    if (scanAction.busy) return
    const transports = armTransports(setup, followerOnly)
    await scanAction.run(async () => {
      // One that fails must not take from the operator what the other one found.
      const scans = await Promise.allSettled([
        transports.has('serial') && scanSerialPorts(),
        transports.has('can') && scanCanInterfaces(),
      ])
      // What could not be looked for may have gone since.
      if (scans[0].status === 'rejected') setSerialScan(null)
      if (scans[1].status === 'rejected') setCanScan(null)
      const failed = scans.find((result) => result.status === 'rejected')
      if (failed) throw failed.reason
    })
  }

  /** What was found before counts for nothing from here on. */
  function scanAnew() {
    setSerialScan(null)
    setCanScan(null)
    return scan()
  }

  async function scanSerialPorts() {
    setSerialScan({ arms, ports: deviceListItems(await api.getSerialPorts(), 'ports') })
  }

  async function scanCanInterfaces() {
    const [runtime, interfaces] = await Promise.all([api.getCanRuntime(), api.getCanInterfaces()])
    setCanScan({ runtime, interfaces })
  }

  async function saveSelectedPortBinding(port: string) {
    const role = step.bindingRole
    if (!role) return
    const overCan = devicePortBindingTransport(setupRobotType(setup), role) === 'can'
    const { robot_port, leader_port } = normalizeDeviceSetupDraft(setup)
    const ports = role === 'leader' ? { robot_port, leader_port: port } : { robot_port: port, leader_port }
    let reachesSave = !overCan
    const result = await saves.change({
      stage: 'ports',
      touchesArms: true,
      prepare: async () => {
        if (overCan) await ensureSocketCanChannel(port)
        reachesSave = true
      },
      write: () => api.savePorts(ports),
      confirm: () => saves.confirm(ports, ['robot_port', 'leader_port']),
    })
    if (!result) return
    trackAnalyticsEvent('serial_bind_result', {
      success: result.ok,
      role,
      failure_reason: result.ok || !reachesSave ? undefined : result.notice.message.slice(0, 80),
      robot_model: normalizeDeviceSetupDraft(setup).robot_model || undefined,
      project_id: projectId || undefined,
    })
  }

  async function clearPortBinding(role: DevicePortBindingRole) {
    const { robot_port, leader_port } = clearPortBindingDraftRole(normalizeDeviceSetupDraft(setup), role)
    await saves.change({
      touchesArms: true,
      write: () => api.savePorts({ robot_port, leader_port }),
      confirm: async () => {
        if (!portBindingMutationConfirmed(await saves.readBack(), setup, role)) {
          throw saves.unconfirmed('device.ports.rebindNotConfirmed')
        }
      },
    })
  }

  /** Gives true when the arms can be reached: a CAN channel may have gone down since it was bound. */
  async function confirmConnections(): Promise<boolean> {
    const channel = setupRobotPort(setup)
    if (devicePortBindingTransport(setupRobotType(setup), 'follower') !== 'can') return true
    return action.run(() => ensureSocketCanChannel(channel))
  }

  async function ensureSocketCanChannel(channel: string) {
    const answer = await api.ensureCanInterface(channel)
    if (!socketCanEnsureConfirmed(answer, channel)) throw saves.unconfirmed('device.can.ensureNotConfirmed')
  }

  return {
    step,
    scanning: scanAction.busy,
    pcanUnavailable,
    scan,
    scanAnew,
    saveSelectedPortBinding,
    clearPortBinding,
    confirmConnections,
  }
}
