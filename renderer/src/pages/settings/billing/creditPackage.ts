import { isRecord } from '../../../shared/api'
import type { RegionCurrency } from '../../../shared/api/region'
import { nonNegativeNumber } from '../../../shared/credits'
import type { Translator } from '../../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, parseJson } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { amountMinor, currencyCode } from './billingAmounts'

/** What is needed to say what something costs. */
export interface Price {
  amountMinor: number | null
  amountUsdMinor: number | null
  /** Of `amountMinor`; empty when unknown. */
  currency: string
  /** In US dollars, from before amounts were given in hundredths. */
  price: number | null
}

export interface CreditPackage extends Price {
  price: number
  /** What an order names. */
  id: string
  /** In the ledger's unit. */
  credits: number
  label: string
  displayName: string
  description: string
  discountPercent: number | null
  recommended: boolean
  /** The operator would say how much; such a package has no card. */
  customAmountMode: boolean
}

/** The product whose amount is free. */
const CUSTOM_AMOUNT_ID = '602000021'

/** Null for a package that cannot be sold. */
export function normalizeCreditPackage(value: unknown): CreditPackage | null {
  const item = asRecord(value)
  const id = str(firstPresent(item, 'product_key', 'productKey', 'package_id', 'packageId', 'id'), '')
  const credits = Math.round(Number(firstPresent(item, 'credits', 'credit_amount', 'creditAmount')) || 0)
  const money = readPrice(item)
  const customAmountMode = customAmountModeValue(item, id)
  if (!id || (!customAmountMode && (credits <= 0 || money.price <= 0))) return null

  const source = productDescriptionSource(item)
  const meta = parseProductMeta(source)
  return {
    id,
    credits,
    ...money,
    label: str(item.label, ''),
    displayName: meta.displayName || str(firstPresent(item, 'display_name', 'displayName', 'label'), ''),
    description: meta.parsedJson ? meta.description : source,
    discountPercent: meta.discountPercent ?? ownDiscountPercent(item),
    recommended: Boolean(item.recommended),
    customAmountMode,
  }
}

function readPrice(item: JsonObject) {
  const amount = amountMinor(firstPresent(item, 'amount_minor', 'amountMinor'))
  const amountUsd = amountMinor(firstPresent(item, 'amount_usd_minor', 'amountUsdMinor'))
  const currency = currencyCode(item.currency)
  const price = nonNegativeNumber(firstPresent(item, 'price', 'price_usd', 'priceUsd'))
  return {
    amountMinor: amount,
    amountUsdMinor: amountUsd,
    // Yuan unless something else is said. Without the name, such an amount would be shown as one of dollars.
    currency: currency || (amount && !amountUsd && price === null ? 'CNY' : ''),
    // A zero only says that the package is not sold in that region.
    price: price ?? (amountUsd || amount || 0) / 100,
  }
}

function ownDiscountPercent(item: JsonObject): number | null {
  const value = nonNegativeNumber(firstPresent(item, 'discount_ratio', 'discountPercent', 'discount_percent'))
  return value !== null && item.discount_ratio != null ? Math.round(value * 100) : value
}

function customAmountModeValue(item: JsonObject, id: string): boolean {
  const keys = ['custom_amount_mode', 'customAmountMode', 'custom_amount', 'customAmount', 'is_custom', 'isCustom']
  const flag = firstPresent(item, ...keys)
  if (typeof flag === 'boolean') return flag
  const mode = str(firstPresent(item, 'pricing_mode', 'pricingMode', 'amount_mode', 'amountMode'), '').toLowerCase()
  if (['custom', 'custom_amount', 'amount'].includes(mode)) return true
  const name = str(firstPresent(item, 'label', 'name', 'display_name', 'displayName'), '').toLowerCase()
  return id === CUSTOM_AMOUNT_ID || name.includes('custom') || name.includes('自定义')
}

/** The first description that says something; a record as its JSON text. */
export function productDescriptionSource(...records: JsonObject[]): string {
  const texts = records
    .flatMap(({ description, desc }) => [description, desc])
    .map((value) => (isRecord(value) ? JSON.stringify(value) : str(value, '')))
  return texts.find(Boolean) ?? ''
}

/** Some descriptions are JSON, with the name, the contents and the bonus of the product. */
export function parseProductMeta(description: string) {
  const parsed = parseJson(description)
  const meta = isRecord(parsed) ? parsed : null
  const contents = Array.isArray(meta?.service_content) ? meta.service_content : []
  const ratio = nonNegativeNumber(meta?.discount_ratio)
  return {
    parsedJson: meta !== null,
    displayName: str(meta?.name, ''),
    description: contents
      .map((content) => str(content, ''))
      .filter(Boolean)
      .join('；'),
    discountPercent: ratio === null ? null : Math.round(ratio * 100),
  }
}

export const creditPackageName = ({ displayName, label, id }: CreditPackage) => displayName || label || id

export const creditPackageDescription = ({ description }: CreditPackage, t: Translator) =>
  description || t('settings.packages.serviceUnavailable')

/** An amount of zero says that the package is not sold in the region; a missing one says nothing. */
export function hasPositiveRegionPrice(
  { amountMinor: amount, amountUsdMinor }: Pick<Price, 'amountMinor' | 'amountUsdMinor'>,
  region: RegionCurrency,
): boolean {
  return (region === 'USD' ? amountUsdMinor : amount) !== 0
}
