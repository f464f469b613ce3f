import { useEffect, useState } from 'react'
import { ApiError, api, type CloudDeviceAuthorization, describeApiError, describeTaskError } from '../shared/api'
import { openExternalPage } from '../shared/desktop/externalPage'
import { useShown } from '../shared/hooks/useShown'
import { t } from '../shared/i18n'
import { pushToast } from '../shared/kit/toast'

const TERMINAL_DEVICE_STATUSES = [
  'denied',
  'expired',
  'invalid_grant',
  'invalid_client',
  'invalid_request',
  'permission_denied',
  'account_frozen',
  'account_invalid',
  'server_error',
  'failed',
]

interface Completion {
  onClose: () => void
  onAuthenticated: () => Promise<void>
}

/** One sign-in: the operator approves it in a browser, while the backend is asked how it goes. */
export function useDeviceAuthorization({ onClose, onAuthenticated }: Completion) {
  const [flow, setFlow] = useState<CloudDeviceAuthorization | null>(null)
  const [starting, setStarting] = useState(false)
  const [error, setError] = useState('')
  /** Apart from the other error, which the operator must have time to read: the next answer takes this one away. */
  const [pollError, setPollError] = useState('')
  const shown = useShown()

  // biome-ignore lint/correctness/useExhaustiveDependencies: each record of the flow arms one poll.
  useEffect(() => {
    if (flow?.status !== 'pending') return
    let current = true
    async function poll(asked: CloudDeviceAuthorization) {
      let told: CloudDeviceAuthorization | undefined
      let failure: unknown
      try {
        told = await api.getCloudDeviceAuthorizationStatus(asked.flow_id)
      } catch (error) {
        failure = error
      }
      if (!current) return
      setPollError(failure ? describeApiError(failure) : '')
      // Who tells nothing is asked again.
      const answer = told?.status ? told : { ...asked, status: isForgotten(failure) ? 'failed' : asked.status }
      setFlow(answer)
      if (answer.status === 'succeeded') complete({ onClose, onAuthenticated })
      else if (isOver(answer)) setError(describeTaskError(answer.error, t('settings.cloud.device.error.failed')))
    }
    const timer = setTimeout(poll, pollDelayMs(flow), flow)
    return () => {
      current = false
      clearTimeout(timer)
    }
  }, [flow])

  async function openPage(url: string) {
    setError('')
    if (!(await openExternalPage(url).catch(() => false))) setError(t('settings.cloud.device.openBlocked'))
  }

  return {
    flow,
    pending: flow?.status === 'pending',
    over: flow !== null && isOver(flow),
    starting,
    error: pollError || error,
    setError,

    async start() {
      setStarting(true)
      setError('')
      setPollError('')
      try {
        const started = await api.startCloudDeviceAuthorization()
        // Nobody expects a browser window from a dialog that is closed.
        if (!shown.current) return
        setFlow(started)
        await openPage(started.verification_uri_complete)
      } catch (failure) {
        setError(describeApiError(failure))
      } finally {
        setStarting(false)
      }
    },

    reopen: () => flow && openPage(flow.verification_uri_complete),
  }
}

const isOver = ({ status }: CloudDeviceAuthorization) => TERMINAL_DEVICE_STATUSES.includes(status)

/** As after a restart of the backend: nothing more comes of the request, and the operator starts again. */
const isForgotten = (failure: unknown) =>
  failure instanceof ApiError &&
  (failure.status === 404 || /^cloud\.auth\.device\.(invalid_grant|expired)$/.test(failure.errorName))

function pollDelayMs({ poll_interval_seconds: seconds }: CloudDeviceAuthorization): number {
  return Math.max(1000, Number.isFinite(seconds) ? seconds * 1000 : 0)
}

async function complete({ onClose, onAuthenticated }: Completion) {
  onClose()
  try {
    await onAuthenticated()
    pushToast(t('settings.cloud.authenticatedToast'), 'success', { placement: 'top-center' })
  } catch (error) {
    const message = describeApiError(error) || t('settings.cloud.device.error.refresh_failed')
    pushToast(message, 'error', { placement: 'top-center' })
  }
}
