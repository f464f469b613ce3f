import { useCallback, useRef } from 'react'
import { api } from '../../../shared/api'
import { useResource } from '../../../shared/hooks/useResource'
import type { Language } from '../../../shared/i18n'
import { asRecord, type JsonObject } from '../../../shared/records/record'

export type BillingTab = 'manage' | 'history'

/** One of the lists that billing keeps. Each is read, and may be missing, alone. */
export interface BillingList {
  /** Empty also as long as it has not been read. */
  rows: JsonObject[]
  available: boolean
  loading: boolean
}

export type BillingDetails = Readonly<
  Record<'orders' | 'consumptionRecords' | 'usage' | 'products' | 'benefits' | 'grants', BillingList>
>

interface Shown {
  /** Nothing is read while the section is out of sight. */
  active: boolean
  signedIn: boolean
  tab: BillingTab
  language: Language
}

/** What the tab shows beyond the account itself. What another tab has read stays until it is read again. */
export function useBillingDetails({ active, signedIn, tab, language }: Shown) {
  const always = { signedIn, isShown: active, inputs: [signedIn, active, tab, language] }
  const managing = { ...always, isShown: active && tab === 'manage' }
  const details = {
    orders: useBillingList(() => api.getBillingOrders(), always),
    consumptionRecords: useBillingList(() => api.getBillingConsumptionRecords(), always),
    usage: useBillingList(api.getBillingUsage, managing),
    products: useBillingList(() => api.getBillingProducts({ locale: language }), managing),
    benefits: useBillingList(api.getBillingBenefits, managing, billingBenefitRows),
    grants: useBillingList(api.getBillingGrants, managing),
  }
  const { reload: readOrders } = details.orders
  return {
    details,
    reloadOrders: useCallback(() => readOrders({ silent: true }), [readOrders]),
    reload(options?: { silent: boolean }) {
      for (const { reload } of Object.values(details)) void reload(options)
    },
  }
}

function useBillingList(
  read: () => Promise<unknown>,
  { signedIn, isShown, inputs }: { signedIn: boolean; isShown: boolean; inputs: (boolean | string)[] },
  rowsOf = billingRows,
): BillingList & { reload: (options?: { silent: boolean }) => Promise<unknown> } {
  const known = useRef<JsonObject[] | null>(null)
  const { data, status, reload } = useResource(async () => {
    if (signedIn && isShown) known.current = rowsOf(await read())
    return known.current
  }, inputs)
  const available = signedIn && data !== null && status !== 'error'
  return { rows: available ? data : [], available, loading: status === 'idle' || status === 'loading', reload }
}

/** The records of any list that billing answers with. */
export function billingRows(answer: unknown): JsonObject[] {
  const { items, trend } = asRecord(answer)
  const rows: unknown[] = [answer, items, trend].find(Array.isArray) ?? []
  return rows.map(asRecord).filter((row) => !Array.isArray(row) && Object.keys(row).length > 0)
}

/** An empty list of one kind must not hide what another kind has. */
function billingBenefitRows(answer: unknown): JsonObject[] {
  const { items, rules, claims, records } = asRecord(answer)
  return [items, rules, claims, records].map(billingRows).find((rows) => rows.length > 0) ?? []
}
