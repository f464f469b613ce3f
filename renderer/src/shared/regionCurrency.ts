import { fetchRegionTimezoneBody, type RegionCurrency } from './api/region'

/** Ledger credits that make one CNY, by the contract with the billing partner. */
export const BILLING_CREDITS_PER_CNY = 68493
/** Credits on display that make one CNY. */
export const CREDITS_PER_CNY = 100

let detected: RegionCurrency | null = null
let detection: Promise<RegionCurrency> | null = null

/** Looks the region up, once per page load. Never fails. */
export function detectRegionCurrency(): Promise<RegionCurrency> {
  detection ??= fetchRegionTimezoneBody().then((body) => {
    const country = typeof body?.country === 'string' ? body.country.trim().toUpperCase() : ''
    detected = country === 'CN' ? 'CNY' : 'USD'
    return detected
  })
  return detection
}

/** "USD" until the lookup has settled. */
export const currentRegionCurrency = (): RegionCurrency => detected ?? 'USD'

export const isRegionCurrencyReady = (): boolean => detected !== null

/** Ledger credits on the product's display scale, the same in every region and not rounded. */
export function billingCreditsToDesktop(credits: number, _currency?: RegionCurrency): number {
  return (credits / BILLING_CREDITS_PER_CNY) * CREDITS_PER_CNY
}
