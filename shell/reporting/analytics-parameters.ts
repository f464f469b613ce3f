import type { JsonRecord } from '../../contract/webui'
import { asRecord } from '../system/json-record'

export type AnalyticsParameters = Record<string, string | number | boolean>

const MAX_STRING_LENGTH = 100

/** Shared by events and their parameters. */
export const ANALYTICS_NAME = /^[a-z][a-z0-9_]{0,39}$/
const OPAQUE_ID = /^[a-z0-9][\w.:|~-]{0,99}$/i
const PAGE_PATH = /^#\/[a-z0-9][\w/-]*$/i

/** Set by the shell alone. */
const RESERVED_PARAM_NAMES = new Set([
  'account',
  'anonymous_id',
  'client_id',
  'debug_mode',
  'fp',
  'user_id',
  'session_id',
  'event_time',
  'event_id',
  'engagement_time_msec',
  'app_version',
  'shell_version',
  'os_type',
  'os_version',
  'architecture',
  'language',
  'distribution_namespace',
  'page_location',
  'page_title',
])

const SENSITIVE_KEY_PATTERN =
  /(?:^|_)(?:email|account|username|token|authorization|cookie|password|secret|message|path|url|log|serial|camera_id|camera_identifier|device_id)(?:_|$)/

const ANALYTICS_PAGE_ROUTES = new Set([
  'overview',
  'project',
  'workspace',
  'device',
  'collection',
  'data',
  'model',
  'models',
  'run',
  'activity',
  'settings',
])

const SERVICE_OWNED_PAGE_PARAM_NAMES = new Set(['page', 'page_path', 'page_location', 'page_title'])

/** Names the place of a page in reports; nothing is ever requested from it. */
const ANALYTICS_PAGE_LOCATION_ORIGIN = 'https://desktop.vantorel.example'

const SENSITIVE_STRINGS = [
  // Without a repeated beginning, which would take minutes on a long text that only looks like an address.
  /[\w.%+-]@[a-z0-9.-]+\.[a-z]{2,}\b/i,
  /^(?:[a-z]:[\\/]|\\\\|\/|\.{1,2}[\\/]|~[\\/])/i,
  /^[a-z][a-z0-9+.-]*:\/\//i,
  /^bearer\s/i,
  /^[\w-]{20,}\.[\w-]{20,}\.[\w-]{20,}$/,
]

const looksSensitiveString = (text: string) => SENSITIVE_STRINGS.some((pattern) => pattern.test(text))

/** Kept whole or not at all: half an id would name something else. */
export function sanitizeOpaqueId(value: unknown): string | null {
  return typeof value === 'string' && OPAQUE_ID.test(value) && !looksSensitiveString(value) ? value : null
}

function sanitizeValue(name: string, value: unknown): string | number | boolean | null {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (typeof value !== 'string') return null
  const text = value.trim()
  if (!text || looksSensitiveString(text)) return null
  if (name === 'page' || name === 'page_path') return PAGE_PATH.test(text) ? text : null
  if (name.endsWith('_id')) return sanitizeOpaqueId(text)
  return text.slice(0, MAX_STRING_LENGTH)
}

/** Keeps what may leave the machine, up to so many parameters. */
export function sanitizeParams(
  params: unknown,
  limit: number,
  { allowReserved = false }: { allowReserved?: boolean } = {},
): AnalyticsParameters {
  const kept: AnalyticsParameters = {}
  let room = limit
  for (const [key, value] of Object.entries(asRecord(params))) {
    if (room <= 0) break
    const name = key.trim()
    if (!ANALYTICS_NAME.test(name) || (!allowReserved && RESERVED_PARAM_NAMES.has(name))) continue
    if (name !== 'page_path' && SENSITIVE_KEY_PATTERN.test(name)) continue
    const clean = sanitizeValue(name, value)
    if (clean === null) continue
    kept[name] = clean
    room -= 1
  }
  return kept
}

/** Where a page view happened, for the pages that are counted. */
export function derivePageViewParams(params: JsonRecord): AnalyticsParameters {
  const path = sanitizeValue('page_path', params.page_path)
  const route = typeof path === 'string' ? path.slice(2).toLowerCase() : ''
  if (!ANALYTICS_PAGE_ROUTES.has(route)) return {}
  return {
    page: `#/${route}`,
    page_path: `#/${route}`,
    page_location: `${ANALYTICS_PAGE_LOCATION_ORIGIN}/${route}`,
    page_title: `Vantorel Robotics / ${route}`,
  }
}

export const stripServiceOwnedPageParams = (params: JsonRecord): JsonRecord =>
  Object.fromEntries(Object.entries(params).filter(([name]) => !SERVICE_OWNED_PAGE_PARAM_NAMES.has(name.trim())))
