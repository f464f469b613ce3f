import { useRef } from 'react'
import { api } from '../../../shared/api'
import { useResource } from '../../../shared/hooks/useResource'
import type { Language } from '../../../shared/i18n'
import { asRecord, type JsonObject } from '../../../shared/records/record'

export type BillingTab = 'manage' | 'history'

const EMPTY = {
  orders: [] as JsonObject[],
  consumptionRecords: [] as JsonObject[],
  usage: [] as JsonObject[],
  products: [] as JsonObject[],
  benefits: [] as JsonObject[],
  grants: [] as JsonObject[],
}

type BillingDetailPart = keyof typeof EMPTY

export type BillingDetailData = Readonly<typeof EMPTY> & {
  /** The parts that were read; the rest is empty because it failed or was not needed yet. */
  readonly available: ReadonlySet<BillingDetailPart>
}

const NOTHING: BillingDetailData = { ...EMPTY, available: new Set() }

interface Shown {
  /** Nothing is read while the section is out of sight. */
  active: boolean
  signedIn: boolean
  tab: BillingTab
  language: Language
}

/** What the tab shows beyond the account itself. What another tab has read stays until it is read again. */
export function useBillingDetails({ active, signedIn, tab, language }: Shown) {
  const known = useRef(NOTHING)
  const { data, status, reload } = useResource(async () => {
    if (!signedIn) known.current = NOTHING
    else if (active) known.current = await loadBillingDetails(tab, language, known.current)
    return known.current
  }, [active, signedIn, tab, language])
  return { details: data ?? NOTHING, loading: status === 'idle' || status === 'loading', reload }
}

/** Each part that fails is missing alone. */
async function loadBillingDetails(
  tab: BillingTab,
  language: Language,
  known: BillingDetailData,
): Promise<BillingDetailData> {
  const reads: [BillingDetailPart, () => Promise<unknown>][] = [
    ['orders', () => api.getBillingOrders()],
    ['consumptionRecords', () => api.getBillingConsumptionRecords()],
  ]
  if (tab === 'manage') {
    reads.push(
      ['usage', api.getBillingUsage],
      ['products', () => api.getBillingProducts({ locale: language })],
      ['benefits', api.getBillingBenefits],
      ['grants', api.getBillingGrants],
    )
  }
  const available = new Set(known.available)
  const parts = await Promise.all(
    reads.map(async ([part, read]) => {
      try {
        const answer = await read()
        available.add(part)
        return [part, part === 'benefits' ? billingBenefitRows(answer) : billingRows(answer)]
      } catch (error) {
        available.delete(part)
        console.warn(`[api:billing.${part}] optional detail request failed`, error)
        return [part, []]
      }
    }),
  )
  return { ...known, ...Object.fromEntries(parts), available }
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
