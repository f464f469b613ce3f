import { api } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { armConnectionWarningNotice } from '../../shared/device/armConnection'
import { setupRobotHardwareId, setupRobotModel, setupRobotType } from '../../shared/device/setup'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useShown } from '../../shared/hooks/useShown'
import { t } from '../../shared/i18n'
import { dismissToast, pushNoticeToast, pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'

const WARNING = 'workspace:arm-connection'

interface Dependencies {
  projectId: string
  setup: JsonObject
  /** What the last check found. */
  lastConnection: unknown
  reload: () => unknown
}

/** Has the backend look for the arms again, and tells the operator what it found. */
export function useArmRecheckWorkflow({ projectId, setup, lastConnection, reload }: Dependencies) {
  const { busy, errorNotice, runResult } = useAsyncAction()
  const shown = useShown()
  useActionToastFeedback(errorNotice, '', { key: 'workspace-action-feedback' })

  async function recheck() {
    if (busy) return
    dismissToast(WARNING)
    const startedAt = performance.now()
    const context = connectionContext(projectId, setup)
    trackAnalyticsEvent('robot_connect_start', context)

    let connection: JsonObject = {}
    const result = await runResult(async () => {
      connection = asRecord(await writeOrFind(() => api.recheckArmConnection(projectId), findNewCheck))
    })
    reload()
    const duration_ms = Math.round(performance.now() - startedAt)
    if (!result.ok) {
      const failure = { ...context, success: false, duration_ms, ...analyticsErrorParams(result.error) }
      trackAnalyticsEvent('robot_connect_fail', failure)
      return
    }

    const warning = armConnectionWarningNotice(connection, t)
    // Elsewhere, it would speak of the arms of a project that may be closed by now.
    if (shown.current && warning) pushNoticeToast(warning, { key: WARNING })
    else if (shown.current) pushToast(t('arm.rechecked'))
    const success = str(connection.status, '').toLowerCase() === 'connected'
    trackAnalyticsEvent(success ? 'robot_connect_success' : 'robot_connect_fail', {
      ...context,
      ...connectionDetails(connection, setup),
      success,
      duration_ms,
      camera_status: text(asRecord(connection.actual), 'camera_status', 'cameraStatus'),
      ...analyticsErrorParams(connection),
    })
  }

  /** The arms may have been looked for, and only the answer been lost. */
  async function findNewCheck() {
    const seen = await api.getArmConnection(projectId)
    return checkedAt(seen) === checkedAt(lastConnection) ? undefined : seen
  }

  return { busy, recheck }
}

const checkedAt = (connection: unknown) => str(firstPresent(asRecord(connection), 'checked_at', 'checkedAt'), '')

/** Undefined instead of an empty text, which is left out of an event. */
const text = (record: JsonObject, ...keys: string[]) => str(firstPresent(record, ...keys), '') || undefined

function connectionContext(projectId: string, setup: JsonObject) {
  return {
    project_id: projectId,
    robot_id: setupRobotHardwareId(setup) || undefined,
    robot_type: setupRobotType(setup) || undefined,
    robot_model: setupRobotModel(setup, '') || undefined,
    ...connectionDetails(setup, {}),
  }
}

/** As the check tells them, else as the setup has them. */
function connectionDetails(connection: JsonObject, setup: JsonObject) {
  const detail = (...keys: string[]) =>
    str(firstPresent(connection, ...keys) ?? firstPresent(setup, ...keys), '') || undefined
  return {
    firmware_version: detail('firmware_version', 'firmwareVersion'),
    connection_type: detail('connection_type', 'connectionType'),
  }
}
