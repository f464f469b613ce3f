/*
 * Pins down how billing values from outside are read and shown: amounts as text, packages and
 * their prices by region, and whether a product is for sale. Most checks are tables of raw input
 * and expected result, run through the real normalizers and formatters.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../../shared/i18n'
import { formatCredits, formatHours, formatMoneyMinor, formatSignedCredits } from './billingAmounts'
import { type BillingPaymentOption, packagePriceForPaymentOptions } from './billingPayment'
import { isBillingProductPurchasable, normalizeBillingProduct } from './billingProduct'
import { hasPositiveRegionPrice, normalizeCreditPackage } from './creditPackage'

// The expected texts below are English, so the language is set before the tables call the
// formatters.
setLanguage('en')

// The credit rows fix the scale at 1,460 shown for 1,000,000 in the ledger: 68,493 gives 99.99978,
// which reads as 100. Hours round to one decimal, 2.25 to 22.5 tenths and then 23. Minor amounts
// may come as numeric strings, but 99.5 is not a whole number and reads as unknown.
test.each([
  [formatCredits(68493, t), '100 credits'],
  [formatCredits(100_000_000, t), '146,000 credits'],
  ...[-5, '', true, {}].map((value) => [formatCredits(value, t), '—']),
  [formatSignedCredits(-1_000_000, '+', t), '-1,460 credits'],
  [formatSignedCredits(0, '+', t), '+0 credits'],
  [formatSignedCredits(null, '+', t), '—'],
  [formatHours(2.25, t), '2.3 hours'],
  [formatMoneyMinor(990, 'usd', t), 'USD $9.90'],
  [formatMoneyMinor('990', 'CNY', t), 'CNY ¥9.90'],
  [formatMoneyMinor(500, 'EUR', t), 'EUR 5.00'],
  [formatMoneyMinor(99.5, 'USD', t), '—'],
  [formatMoneyMinor(990, 'US', t), '—'],
])('an amount reads %s', (text, expected) => {
  expect(text).toBe(expected)
})

const PACKAGE = { product_key: 'p1', credits: '500', amount_minor: 990 }

// Zero credits drop a package unless it is custom. A discount_ratio of 0.125 becomes 12.5 and is
// rounded to 13, while a discount_percent of 12.5 stays as it is.
test.each([
  { item: PACKAGE, reads: { id: 'p1', credits: 500, price: 9.9, customAmountMode: false } },
  { item: { ...PACKAGE, product_key: '', id: 'x' }, reads: null },
  { item: { ...PACKAGE, credits: 0 }, reads: null },
  { item: { ...PACKAGE, credits: 0, is_custom: true }, reads: { customAmountMode: true } },
  { item: { ...PACKAGE, custom_amount_mode: 'yes', pricing_mode: 'amount' }, reads: { customAmountMode: true } },
  { item: { ...PACKAGE, label: 'Custom top-up' }, reads: { customAmountMode: true } },
  { item: { ...PACKAGE, amount_usd_minor: 0 }, reads: { price: 9.9 } },
  {
    item: { ...PACKAGE, description: '{"name":"Pro","service_content":["A"," ","B"],"discount_ratio":0.125}' },
    reads: { displayName: 'Pro', description: 'A；B', discountPercent: 13 },
  },
  { item: { ...PACKAGE, description: '{"name":"Pro"}' }, reads: { description: '' } },
  {
    item: { ...PACKAGE, description: 'Plain', discount_percent: 12.5 },
    reads: { description: 'Plain', discountPercent: 12.5 },
  },
])('the package $item reads $reads', ({ item, reads }) => {
  const read = normalizeCreditPackage(item)
  // toMatchObject compares only the fields a row names, so each row can show just the one it is
  // about.
  if (reads) expect(read).toMatchObject(reads)
  else expect(read).toBeNull()
})

const option = (id: BillingPaymentOption['id'], currency: string, available = true): BillingPaymentOption => ({
  id,
  currency,
  available,
  label: '',
  description: '',
})
const BOTH = [option('wxpay', 'CNY'), option('braintree', 'USD')]

// With both payment options, the region picks the amount: 199 is USD $1.99 and 990 is CNY ¥9.90.
// An explicit price of 5 wins over amount_minor, and a second option of the same kind changes
// nothing.
test.each([
  { item: { amount_minor: 990, amount_usd_minor: 199, currency: 'CNY' }, region: 'USD', price: 'USD $1.99' },
  { item: { amount_minor: 990, amount_usd_minor: 199, currency: 'CNY' }, region: 'CNY', price: 'CNY ¥9.90' },
  { item: { amount_minor: 990, currency: 'USD' }, region: 'USD', options: [], price: 'USD $9.90' },
  { item: { amount_usd_minor: 199 }, region: 'CNY', price: '$1.99' },
  { item: { price: 5, amount_minor: 990 }, region: 'USD', price: '$5.00' },
  // Yuan, and never dollars in its place.
  { item: { amount_minor: 990 }, region: 'USD', price: 'CNY ¥9.90' },
  {
    item: { amount_usd_minor: 199 },
    region: 'USD',
    options: [...BOTH, option('braintree', 'USD')],
    price: 'USD $1.99',
  },
] as const)('$item costs $price in the region of $region', ({ item, region, price, ...rest }) => {
  // The row is spread last, so its fields win over the defaults. An id without a product_key is
  // enough here for a package to be read.
  const offer = normalizeCreditPackage({ id: 'p', credits: 1, ...item })!
  const options = 'options' in rest && rest.options ? [...rest.options] : BOTH
  expect(packagePriceForPaymentOptions(offer, options, t, region)).toBe(price)
})

test('an amount of zero takes a package out of its region', () => {
  const offer = { amountMinor: 0, amountUsdMinor: 199 }
  expect([hasPositiveRegionPrice(offer, 'CNY'), hasPositiveRegionPrice(offer, 'USD')]).toEqual([false, true])
  // A missing dollar amount is not a zero one: the package stays in the dollar region on its yuan
  // amount.
  expect(hasPositiveRegionPrice({ amountMinor: 990, amountUsdMinor: null }, 'USD')).toBe(true)
})

/**
 * A fixed time passed to the check, so the results do not depend on the day the tests run.
 */
const NOW = Date.parse('2025-03-01T00:00:00Z')

// The start is inclusive and the end exclusive: 08:00 at +08:00 is exactly NOW and is sold, while
// an end at NOW is not. A start that cannot be read, such as 29 February 2025 or a time without an
// offset, keeps the product from sale instead of being ignored.
test.each([
  { product: {}, sold: true },
  { product: { status: 'ACTIVE', enabled: 'false' }, sold: true },
  { product: { status: 'paused' }, sold: false },
  { product: { enabled: false }, sold: false },
  { product: { effective_from: '2025-03-01T08:00:00+08:00' }, sold: true },
  { product: { effective_to: '2025-03-01T00:00:00Z' }, sold: false },
  { product: { effective_from: '2024-02-29T00:00:00.1234Z' }, sold: true },
  ...['2025-02-29T00:00:00Z', '2025-01-01 00:00:00Z', '2025-01-01T00:00:00z', '2025-01-01T00:00:00'].map(
    (effective_from) => ({ product: { effective_from }, sold: false }),
  ),
])('a product with $product is for sale: $sold', ({ product, sold }) => {
  const read = normalizeBillingProduct({ product_key: 'p', product_type: 'grant', ...product })!
  expect(isBillingProductPurchasable(read, NOW)).toBe(sold)
})
