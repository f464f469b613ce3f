import { useRef, useState } from 'react'
import { delay } from '../../../shared/api/delay'
import { writeOrSee } from '../../../shared/api/writeOrFind'
import { type AnalyticsEventName, analyticsErrorParams, trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import {
  type DeviceSetupDraft,
  isSoftwareDeviceSetup,
  normalizeDeviceSetupDraft,
  sameDeviceSetupFields,
} from '../../../shared/device/setup'
import { deviceSetupAnalyticsParams, deviceSetupFunnelReported } from '../../../shared/deviceSetupFunnel'
import { hasActiveRemoteControlSession } from '../../../shared/edge'
import type { AsyncAction, AsyncActionResult } from '../../../shared/hooks/useAsyncAction'
import type { Resource } from '../../../shared/hooks/useResource'
import { useShown } from '../../../shared/hooks/useShown'
import { type TranslationKey, useT } from '../../../shared/i18n'
import { pushToast } from '../../../shared/kit/toast'
import type { JsonObject } from '../../../shared/records/record'
import type { DevicePageData } from './devicePageData'

interface SetupSavesOptions {
  action: AsyncAction
  projectId: string
  setup: JsonObject
  reload: Resource<DevicePageData>['reload']
}

interface SetupChange {
  /** The part of the setup that analytics names; a binding that is only let go is none. */
  stage?: 'model' | 'ports' | 'camera'
  /** Whether it would pull the arms out of the hands of someone who steers them from afar. */
  touchesArms?: boolean
  /** For a change that the screen itself does not show. */
  successMessage?: string
  /** What has to be known or ready before the write. */
  prepare?: () => Promise<unknown>
  write: () => Promise<unknown>
  /** Fails unless the backend now holds what was written. */
  confirm: () => Promise<unknown>
}

/** Longer than a look takes, and short enough for somebody who waits beside an arm. */
const LOOK_MS = 5000

/** An answer can get lost on the way back, so only a look tells whether a write has failed. */
function writeAndLook(write: SetupChange['write'], confirm: SetupChange['confirm']) {
  const save = async () => {
    await write()
    await confirm()
  }
  const isHeld = () => Promise.race([confirm().then(() => true), delay(LOOK_MS).then(() => false)])
  return writeOrSee(save, isHeld)
}

type Unconfirmed = Extract<TranslationKey, `device.${string}otConfirmed`>

export type SetupSaves = ReturnType<typeof useSetupSaves>

/** Changes the setup, one change at a time, and believes only what the backend then says it holds. */
export function useSetupSaves({ action, projectId, setup, reload }: SetupSavesOptions) {
  const t = useT()
  const [saving, setSaving] = useState(false)
  // Set and read at once: a second press can come before the screen shows that the first one works.
  const inFlight = useRef(false)
  const startReported = useRef(false)
  const shown = useShown()

  /** Null when nothing was written: another change runs, the arms are steered from afar, or the operator has left. */
  async function change({
    stage,
    touchesArms = false,
    successMessage,
    prepare,
    write,
    confirm,
  }: SetupChange): Promise<AsyncActionResult | null> {
    if (inFlight.current || action.busy) return null
    inFlight.current = true
    setSaving(true)
    let hasLeft = false
    try {
      if (touchesArms && (await hasActiveRemoteControlSession())) {
        pushToast(t('device.remote.sessionLock'), 'warning')
        return null
      }
      if (stage && !startReported.current) {
        startReported.current = true
        report('device_setup_start', stage)
      }
      const result = await action.runResult(async () => {
        await prepare?.()
        // The backend changes the setup of the project that is open by now, and that may be another one.
        if (shown.current) await writeAndLook(write, confirm)
        else hasLeft = true
      }, successMessage)
      if (hasLeft) return null
      if (stage && !result.ok && !deviceSetupFunnelReported(projectId)) {
        report('device_setup_fail', stage, { success: false, ...analyticsErrorParams(result.notice) })
      }
      return result
    } finally {
      inFlight.current = false
      setSaving(false)
    }
  }

  function report(event: AnalyticsEventName, stage: string, params = {}) {
    if (isSoftwareDeviceSetup(setup)) return
    trackAnalyticsEvent(event, {
      project_id: projectId || undefined,
      setup_stage: stage,
      ...deviceSetupAnalyticsParams({ ...normalizeDeviceSetupDraft(setup) }),
      ...params,
    })
  }

  /** The setup as the backend holds it now; it is on the screen from here on. */
  async function readBack(): Promise<JsonObject> {
    const result = await reload({ silent: true })
    if (!result.ok) throw result.error
    return result.data.setup
  }

  /** Fails unless the backend now holds what was to be saved. */
  async function confirm(expected: JsonObject, fields: readonly (keyof DeviceSetupDraft)[]) {
    const held = normalizeDeviceSetupDraft(await readBack())
    if (!sameDeviceSetupFields(held, normalizeDeviceSetupDraft(expected), fields)) throw unconfirmed()
  }

  const unconfirmed = (key: Unconfirmed = 'device.save.notConfirmed') => new Error(t(key))

  return { saving, change, readBack, confirm, unconfirmed }
}
