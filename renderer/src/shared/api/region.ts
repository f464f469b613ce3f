import type { JsonObject } from './apiError'

/** The maker's region service, told to the build; without it no request leaves the page. */
const REGION_SERVICE_URL: string = import.meta.env.VITE_REGION_SERVICE_URL ?? ''
const TIMEOUT_MS = 5000

/** Asks, without naming anybody, in which region this computer stands. Null when that cannot be told. */
export async function fetchRegionTimezoneBody(): Promise<JsonObject | null> {
  if (!REGION_SERVICE_URL) return null
  try {
    const response = await fetch(`${REGION_SERVICE_URL}/timezone`, {
      credentials: 'omit',
      cache: 'no-store',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    const body: unknown = response.ok ? await response.json() : null
    return typeof body === 'object' ? (body as JsonObject | null) : null
  } catch {
    return null
  }
}

/** Selects prices, payment options and the currency of the welcome benefit, never an amount of credits. */
export type RegionCurrency = 'CNY' | 'USD'
