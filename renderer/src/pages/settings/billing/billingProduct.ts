import { asRecord, firstPresent } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'

/** What the catalog says of a product. Only what it lists as open for sale may be ordered. */
export interface BillingProduct {
  productKey: string
  productType: string
  catalogStatus: string
  catalogEnabled: boolean | null
  /** "request": whoever orders says when the credits expire. */
  grantExpiresMode: string
  effectiveFrom: string
  effectiveTo: string
}

export function normalizeBillingProduct(value: unknown): BillingProduct | null {
  const item = asRecord(value)
  const text = (...keys: string[]) => str(firstPresent(item, ...keys), '')
  const productKey = text('product_key', 'productKey', 'id')
  const productType = text('product_type', 'productType').toLowerCase()
  if (!productKey || !['grant', 'subscription', 'invoice'].includes(productType)) return null
  return {
    productKey,
    productType,
    catalogStatus: text('status').toLowerCase(),
    catalogEnabled: typeof item.enabled === 'boolean' ? item.enabled : null,
    grantExpiresMode: text('grant_expires_mode', 'grantExpiresMode').toLowerCase(),
    effectiveFrom: text('effective_from', 'effectiveFrom'),
    effectiveTo: text('effective_to', 'effectiveTo'),
  }
}

export function isBillingProductPurchasable(product: BillingProduct, nowMs: number): boolean {
  if (!['', 'active'].includes(product.catalogStatus) || product.catalogEnabled === false) return false
  const from = product.effectiveFrom ? parseBillingCatalogTime(product.effectiveFrom) : Number.NEGATIVE_INFINITY
  const to = product.effectiveTo ? parseBillingCatalogTime(product.effectiveTo) : Number.POSITIVE_INFINITY
  // A time that cannot be read closes the sale: nothing compares with it.
  return from <= nowMs && nowMs < to
}

const RFC3339_TIMESTAMP_WITH_TIMEZONE =
  /^((?!0000)\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01]))T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/

function parseBillingCatalogTime(text: string): number {
  const [, date] = RFC3339_TIMESTAMP_WITH_TIMEZONE.exec(text) ?? []
  // The platform takes 30 February for a day in March.
  const exists = date && new Date(`${date}T00:00:00Z`).toISOString().startsWith(date)
  return exists ? Date.parse(text) : Number.NaN
}
