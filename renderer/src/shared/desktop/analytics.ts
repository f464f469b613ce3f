import { getUnstableCanvasFingerprint, getWebGLContext, murmurX64Hash128 } from '@fingerprintjs/fingerprintjs'
import { asRecord, firstPresent } from '../records/record'

export const ANALYTICS_EVENT_NAMES = [
  'first_app_start',
  'login_success',
  'select_language',
  'view_user_center',
  'project_create',
  'robot_connect_start',
  'robot_connect_success',
  'robot_connect_fail',
  'device_setup_start',
  'device_setup_success',
  'device_setup_fail',
  'calibration_start',
  'calibration_success',
  'calibration_fail',
  'data_collect_start',
  'data_collect_complete',
  'data_collect_fail',
  'training_start',
  'training_success',
  'training_fail',
  'model_deploy_success',
  'inference_start',
  'inference_success',
  'inference_fail',
  'task_run_start',
  'task_run_success',
  'task_run_fail',
  'service_purchase',
  'service_purchase_success',
  'cancel_order',
  'remote_service_result',
  'camera_bind_result',
  'config_check_result',
  'serial_bind_result',
] as const

export type AnalyticsEventName = (typeof ANALYTICS_EVENT_NAMES)[number]
export type AnalyticsValue = string | number | boolean
export type AnalyticsParams = Record<string, AnalyticsValue | null | undefined>

/** Reports one event, with the page it happened on. */
export function trackAnalyticsEvent(name: AnalyticsEventName, params: AnalyticsParams = {}): void {
  const { page_path: ownPagePath, ...others } = params
  quietly(() => window.webui?.trackAnalyticsEvent?.(name, { ...others, page_path: ownPagePath ?? currentPagePath() }))
}

export function trackAnalyticsPageView(page: string): void {
  const pagePath = page.startsWith('#') ? page : `#/${page.replace(/^\/+/, '')}`
  quietly(() => window.webui?.trackAnalyticsEvent?.('page_view', { page: pagePath, page_path: pagePath }))
}

export function setAnalyticsUser(userId: string | null): void {
  quietly(() => window.webui?.setAnalyticsUser?.(userId))
}

/** Computed in the background; the shell writes it into the events that still wait. */
export function initializeAnalyticsFingerprint(): void {
  browserFingerprint().then(
    (fingerprint) => quietly(() => window.webui?.setAnalyticsFingerprint?.(fingerprint)),
    () => {
      // Usage events do without it.
    },
  )
}

/** What an event about a failure says of it. */
export function analyticsErrorParams(error: unknown): { error_code?: string | number; error_name?: string } {
  const direct = asRecord(error)
  const nested = asRecord(firstPresent(direct, 'error', 'detail'))
  const codeKeys = ['code', 'error_code', 'errorCode']
  const code = firstPresent(direct, ...codeKeys) ?? firstPresent(nested, ...codeKeys)
  const name = firstPresent(direct, 'errorName', 'error_name') ?? firstPresent(nested, 'name', 'error_name')
  return {
    error_code: typeof code === 'number' || typeof code === 'string' ? code : undefined,
    error_name: typeof name === 'string' ? name : undefined,
  }
}

/** The traits that tell one computer from another in this window. Its other traits are the same for everyone here. */
async function browserFingerprint(): Promise<string> {
  await new Promise((resolve) => requestIdleCallback(resolve)) // The first screen is not held up by drawing.
  const graphics = getWebGLContext({})
  const drawnBy = graphics?.getExtension('WEBGL_debug_renderer_info')?.UNMASKED_RENDERER_WEBGL
  const traits = [
    getUnstableCanvasFingerprint(),
    drawnBy && graphics?.getParameter(drawnBy),
    navigator.languages,
    navigator.platform,
    navigator.hardwareConcurrency,
    Intl.DateTimeFormat().resolvedOptions().timeZone,
    [screen.width, screen.height, screen.colorDepth],
  ]
  // The shell takes decimal digits only, and 64 bits of the hash fill its 20.
  return BigInt(`0x${murmurX64Hash128(JSON.stringify(traits)).slice(0, 16)}`).toString()
}

function currentPagePath(): string | undefined {
  const path = window.location.hash.split('?', 1)[0]!
  return /^#\/[a-z0-9][a-z0-9/_-]*$/i.test(path) ? path : undefined
}

/** Usage events never disturb the work that they are about. */
function quietly(send: () => void): void {
  try {
    send()
  } catch {
    // The event is lost, nothing else.
  }
}
