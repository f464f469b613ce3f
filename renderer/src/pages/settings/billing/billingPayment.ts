/*
 * Reads payment channels from loosely shaped records and works out the price text for a package on
 * each one. Raw options become typed ones or null, and the text helpers pick among the amounts
 * that a price may carry. A card's price filters the options by region and availability, then
 * prices each remaining channel and joins the distinct results. Nothing here keeps state.
 */
import type { RegionCurrency } from '../../../shared/api/region'
import type { Translator } from '../../../shared/i18n'
import { asRecord, firstPresent } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { formatMoneyMinor, moneyUsd } from './billingAmounts'
import type { Price } from './creditPackage'

export type BillingPaymentMethod = 'wxpay' | 'braintree'

export interface BillingPaymentOption {
  id: BillingPaymentMethod
  label: string
  description: string
  available: boolean
  currency: string
}

/** The channels that the product can pay through; null for any other. */
export function productizedBillingPaymentMethod(value: unknown): BillingPaymentMethod | null {
  const method = str(value, '').toLowerCase()
  return method === 'wxpay' || method === 'braintree' ? method : null
}

export function billingPaymentChannelLabel(value: unknown, t: Translator): string {
  const method = str(value, '').toLowerCase()
  if (method === 'wxpay') return t('settings.checkout.wxFallback')
  if (method === 'braintree') return t('settings.checkout.braintreeFallback')
  // A channel without a translation is shown under its own lowercased name, and only an empty one
  // reads as unknown.
  return method || t('common.unknown')
}

export function normalizePaymentOption(value: unknown, t: Translator): BillingPaymentOption | null {
  const option = asRecord(value)
  const id = str(option.id, '')
  if (id !== 'wxpay' && id !== 'braintree') return null
  return {
    id,
    label: billingPaymentChannelLabel(id, t),
    description: t(id === 'wxpay' ? 'settings.checkout.wxHint' : 'settings.checkout.braintreeHint'),
    available: option.available === true,
    currency: str(option.currency),
  }
}

export const paymentOptionsForCurrency = (options: BillingPaymentOption[], currency: RegionCurrency) =>
  options.filter((option) => option.currency === currency)

/** What is charged through a channel, as the backend names it. */
export function packageAmountForPayment(price: Price, method: BillingPaymentMethod, t: Translator): string {
  // The channel's own amount comes first: dollars for braintree, the regional amount for wxpay.
  // With braintree, no dollar amount and 7000 in CNY, the third test formats the 7000 as CNY. The
  // plain dollar price is the last resort.
  const { amountMinor, amountUsdMinor, currency } = price
  if (method === 'braintree' && amountUsdMinor !== null) return formatMoneyMinor(amountUsdMinor, 'USD', t)
  if (method === 'wxpay' && amountMinor !== null) return formatMoneyMinor(amountMinor, currency || 'CNY', t)
  if (amountMinor !== null && currency) return formatMoneyMinor(amountMinor, currency, t)
  return moneyUsd(price.price, t)
}

/** What a card shows: the price on each channel that the region offers, each text once. */
export function packagePriceForPaymentOptions(
  price: Price,
  options: BillingPaymentOption[],
  t: Translator,
  region: RegionCurrency,
): string {
  const offered = paymentOptionsForCurrency(options, region).filter(({ available }) => available)
  const usual = region === 'USD' ? 'braintree' : 'wxpay'
  // Without an offered channel the card still needs a price, so the region's usual channel stands
  // in.
  const methods = offered.length > 0 ? offered.map(({ id }) => id) : [usual as BillingPaymentMethod]
  // The set drops repeats: when only the plain price is known, both channels give the same text
  // and it appears once.
  const amounts = new Set(methods.map((method) => packageAmountForPayment(price, method, t)))
  // Removed so that an unreadable price on one channel does not stand beside a real one; if
  // nothing else is left, the next line puts it back.
  amounts.delete(t('common.unknown'))
  return [...amounts].join(' · ') || t('common.unknown')
}

export const paymentMethodId = (method: unknown) =>
  str(firstPresent(asRecord(method), 'payment_method_id', 'paymentMethodId', 'id'), '')

export const invoiceDownloadUrl = (document: unknown) =>
  str(firstPresent(asRecord(document), 'download_url', 'downloadUrl'), '')
