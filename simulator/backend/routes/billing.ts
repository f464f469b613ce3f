/*
 * Simulates the billing of a cloud account: buying credits and subscriptions, redeeming codes, and
 * showing orders, documents and usage. Everything is kept in `world.billing`. A purchase places an
 * order and returns its checkout record; the checkout page then finds that order by its token and
 * marks it paid or failed, and the application reads the outcome by order number. Invoices,
 * receipts and usage are not stored but worked out from orders and tasks on each request. Amounts
 * of money are whole hundredths of the currency, while credits pass through `ledgerPrice`.
 */
import {
  checkoutRecord,
  findOrder,
  grantCredits,
  grantRecord,
  isUnpaid,
  orderRecord,
  placeOrder,
  redemptionRecord,
  SIMULATED_CODES,
  unpaidOrder,
} from '../account/billing'
import { findProduct, PRODUCTS, type Product, productRecord, textIn } from '../account/billing-catalog'
import { CLOUD_GPUS, ledgerPrice } from '../account/cloud-gpus'
import { answerText } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf, optionalText, positiveNumber, requiredText } from '../http/request-body'
import { trainingsOf } from '../library/training'
import { checkoutPage } from '../pages/checkout'
import { BackendError, invalidRequest } from '../world/backend-error'
import { hasEnded, tasksOf } from '../world/tasks'
import type { Order } from '../world/world'
import { signedIn } from './cloud'

/**
 * The package list and the checkout pages are the routes without `signedIn`. A checkout page is
 * opened in a browser and knows its order by the token in the path alone.
 */
export const billingRoutes: Route[] = [
  ['GET', '/api/account/credits/packages', listPackages],
  ['POST', '/api/account/credits/topup', signedIn(topUp)],
  ['POST', '/api/account/payment-methods/{pmId}/default', signedIn(chooseMethod)],
  ['DELETE', '/api/account/payment-methods/{pmId}', signedIn(removeMethod)],
  ['GET', '/api/account/billing/orders', signedIn(listOrders)],
  ['GET', '/api/account/billing/orders/{orderNo}', signedIn(getOrder)],
  ['POST', '/api/account/billing/orders/{orderNo}/sync', signedIn(syncOrder)],
  ['POST', '/api/account/billing/orders/{orderNo}/cancel', signedIn(cancelOrder)],
  ['POST', '/api/account/billing/orders/{orderNo}/retry-checkout', signedIn(retryCheckout)],
  // The product's words for these two are crossed: what it asks as an invoice, it shows as a receipt.
  ['POST', '/api/account/billing/orders/{orderNo}/invoice', signedIn((call) => documentOf(call, 'receipt'))],
  ['POST', '/api/account/billing/orders/{orderNo}/receipt', signedIn((call) => documentOf(call, 'invoice'))],
  ['GET', '/api/account/billing/consumption-records', signedIn((call) => ({ items: consumption(call) }))],
  ['GET', '/api/account/billing/usage', signedIn(getUsage)],
  ['GET', '/api/account/billing/products', signedIn(listProducts)],
  ['GET', '/api/account/billing/grants', signedIn(({ world }) => ({ items: world.billing.grants.map(grantRecord) }))],
  ['GET', '/api/account/billing/invoices', signedIn(listInvoices)],
  ['GET', '/api/account/billing/subscriptions', signedIn(listSubscriptions)],
  ['POST', '/api/account/billing/subscriptions/{subscriptionId}/cancel', signedIn(cancelSubscription)],
  ['GET', '/api/account/billing/upgrade-quote', signedIn(quoteUpgrade)],
  ['POST', '/api/account/billing/upgrades', signedIn(upgrade)],
  ['GET', '/api/account/billing/benefits', signedIn(listBenefits)],
  ['GET', '/api/account/billing/benefits/redemptions/preview', signedIn(previewRedemption)],
  ['POST', '/api/account/billing/benefits/redemptions', signedIn(redeem)],
  ['PUT', '/api/account/billing/usage-settings', signedIn(changeUsageSettings)],
  ['GET', '/api/account/invoices/{invoiceId}/download', signedIn(getInvoice)],
  ['PATCH', '/api/account/invoice-profile', signedIn(changeInvoiceProfile)],
  ['GET', '/api/account/invoices/{invoiceId}/file', signedIn(downloadDocument)],
  // The payment service's own pages, which the operator opens in a browser.
  ['GET', '/simulated-checkout/{token}', () => checkoutPage],
  ['GET', '/simulated-checkout/{token}/order', describePayment],
  ['POST', '/simulated-checkout/{token}/pay', (call) => settlePayment(call, 'paid')],
  ['POST', '/simulated-checkout/{token}/decline', (call) => settlePayment(call, 'payment_failed')],
]

/**
 * Used for freely chosen dollar amounts, which are turned into yuan before they are priced in
 * credits: 1000 cents count as 7000 hundredths of a yuan. Catalogue products need no conversion,
 * as they carry a price in each currency.
 */
const YUAN_PER_DOLLAR = 7

const language = ({ world }: Call) => world.preferences.language

function listPackages(call: Call) {
  return PRODUCTS.filter(({ type }) => type === 'grant').map((product) => productRecord(product, language(call)))
}

/**
 * The `locale` of the query wins over the language in the preferences.
 */
function listProducts(call: Call) {
  const locale = call.query.get('locale') ?? language(call)
  return { items: PRODUCTS.map((product) => productRecord(product, locale)) }
}

function topUp(call: Call) {
  const { world, now, body, origin } = call
  // A `package_id` marks the older request, which has no `payment_method` of this kind, so it must
  // branch off before that field is checked.
  if (body.package_id !== undefined) return chargeSavedMethod(call)
  const payment_method = oneOf(body, 'payment_method', ['wxpay', 'braintree'])
  const idempotency_key = requiredText(body, 'idempotency_key')
  const byWeChat = payment_method === 'wxpay'
  // Without a product the operator has named an amount, and the credits follow from it. With a
  // product, price and credits both come from the catalogue and no amount in the body is read.
  if (body.product_key === undefined) {
    // The field that holds the amount depends on the currency: WeChat pays in yuan, Braintree in
    // dollars.
    const amount_minor = positiveNumber(body, byWeChat ? 'amount_minor' : 'amount_usd_minor')
    // Fractions such as 12.5 are refused, and so are numbers too large for exact integer
    // arithmetic.
    if (!Number.isSafeInteger(amount_minor)) throw invalidRequest('An amount is a whole number of hundredths.')
    const credits = ledgerPrice(amount_minor * (byWeChat ? 1 : YUAN_PER_DOLLAR))
    const order = placeOrder(world, now, { product_key: '', payment_method, amount_minor, credits, idempotency_key })
    return checkoutRecord(order, language(call), origin)
  }
  // A subscription cannot be bought here, because its type is not "grant".
  const product = soldProduct(body.product_key, 'grant')
  // An expiry is demanded just of products that ask for one; for the others `expires_in` and
  // `expires_at` are ignored and null is stored.
  const order = placeOrder(world, now, {
    product_key: product.key,
    payment_method,
    amount_minor: byWeChat ? product.yuan : product.dollars,
    credits: ledgerPrice(product.credits),
    idempotency_key,
    credits_expire_at: product.asksForExpiry ? chosenExpiry(call) : null,
  })
  return checkoutRecord(order, language(call), origin)
}

/** Of the older way to pay: at once, by a card that the service has kept. */
function chargeSavedMethod(call: Call) {
  const { world, now, body, origin } = call
  const product = soldProduct(body.package_id, 'grant')
  // Called for its check: it throws when the card is unknown, before any order is placed.
  findMethod(call, requiredText(body, 'payment_method_id'))
  // The order starts out as paid, with `paid_at` set, so no checkout page is needed to settle it.
  // A request without an idempotency key gets a random one, so two such requests do not share a
  // key.
  const order = placeOrder(world, now, {
    product_key: product.key,
    payment_method: 'saved_card',
    amount_minor: product.dollars,
    credits: ledgerPrice(product.credits),
    idempotency_key: optionalText(body, 'idempotency_key') || crypto.randomUUID(),
    state: 'paid',
    paid_at: now,
  })
  return checkoutRecord(order, language(call), origin)
}

/**
 * Takes the key as it came from the request. An unknown key and a product of the other type end in
 * the same error, so a caller can rely on getting a product of the type it asked for.
 */
function soldProduct(key: unknown, type: Product['type']): Product {
  const product = findProduct(String(key))
  if (product?.type === type) return product
  throw new BackendError('account.credits.package_invalid', 'This product is not for sale.')
}

/**
 * Fixed lengths, not calendar ones: "P3M" is 90 days and "P1Y" is 365, also in a leap year.
 */
const DAYS_OF = { Y: 365, M: 30, W: 7, D: 1 }

function chosenExpiry({ body, now }: Call): string {
  // One number with one unit is understood. Anything else, such as "P1Y6M", counts as no duration,
  // and `expires_at` is tried instead.
  const duration = /^P(\d+)([YMWD])$/.exec(optionalText(body, 'expires_in') ?? '')
  const until = duration
    ? now + Number(duration[1]) * DAYS_OF[duration[2] as keyof typeof DAYS_OF] * 24 * 3600 * 1000
    : Date.parse(optionalText(body, 'expires_at') ?? '')
  // The condition is negated on purpose: a date that cannot be parsed is NaN, which fails both
  // comparisons and is refused too. 8.64e15 is the last millisecond a JavaScript Date can hold;
  // beyond it `toISOString` would throw.
  if (!(until > now && until < 8.64e15)) throw invalidRequest('This package needs an expiry that lies ahead.')
  return new Date(until).toISOString()
}

function findMethod({ world }: Call, id: string | undefined) {
  const method = world.billing.payment_methods.find(({ payment_method_id }) => payment_method_id === id)
  if (!method) throw new BackendError('account.payment_method.not_found', 'There is no such payment method.')
  return method
}

function chooseMethod(call: Call) {
  // Looked up before the loop, so an unknown id leaves the present default as it is.
  const chosen = findMethod(call, call.path.pmId)
  // Sets the flag on every method, which leaves exactly the chosen one as default.
  for (const method of call.world.billing.payment_methods) method.is_default = method === chosen
  return chosen
}

function removeMethod(call: Call) {
  const removed = findMethod(call, call.path.pmId)
  const { billing } = call.world
  billing.payment_methods = billing.payment_methods.filter((method) => method !== removed)
}

function listOrders(call: Call) {
  const { query, world } = call
  const { orders, grants } = world.billing
  // A redeemed code gives credits without an order, so those grants are turned into records of
  // their own and listed among the orders. The newest come first; a record without `created_at`
  // goes to the end.
  const records = [
    ...orders.map((order) => orderRecord(order, language(call))),
    ...grants.filter(({ source }) => source === 'redemption').map(redemptionRecord),
  ].sort((one, other) => (other.created_at ?? '').localeCompare(one.created_at ?? ''))
  const wanted = (name: string) => query.get(name) ?? ''
  // An absent or empty filter lets everything through. The keyword is sought in the JSON text of
  // the whole record, in upper or lower case alike, and the time limits are compared as text, both
  // ends included.
  const found = records.filter(
    (record) =>
      (!wanted('status') || record.status === wanted('status')) &&
      (!wanted('type') || record.type === wanted('type')) &&
      JSON.stringify(record).toLowerCase().includes(wanted('keyword').toLowerCase()) &&
      (record.created_at ?? '') >= wanted('created_from') &&
      (!wanted('created_to') || (record.created_at ?? '') <= wanted('created_to')),
  )
  // The total counts all matches, not just those on this page, so that the number of pages can be
  // worked out from it.
  return { ...page(query, found), total: found.length }
}

function page<Item>(query: URLSearchParams, items: Item[]) {
  // A missing, zero or unreadable size puts everything on one page. The minimum of 1 also holds
  // for an empty list.
  const size = Math.max(1, Number(query.get('page_size')) || items.length)
  // Pages count from 1: page 3 with size 20 starts at index 40 and shows items 40 to 59. A page
  // past the end is empty.
  const first = (Math.max(1, Number(query.get('page')) || 1) - 1) * size
  return { items: items.slice(first, first + size) }
}

function getOrder(call: Call) {
  return orderRecord(findOrder(call.world, call.path.orderNo), language(call))
}

/**
 * There is no outside service to ask. The checkout page changes the order in this same world, so
 * reading it again is enough.
 */
function syncOrder(call: Call) {
  return checkoutRecord(findOrder(call.world, call.path.orderNo), language(call), call.origin)
}

function cancelOrder(call: Call) {
  const order = unpaidOrder(call.world, call.path.orderNo)
  order.state = 'closed'
  return checkoutRecord(order, language(call), call.origin)
}

function retryCheckout(call: Call) {
  const order = unpaidOrder(call.world, call.path.orderNo)
  order.state = 'pending_payment'
  // The new token replaces the old one, so a checkout page that is still open under the old token
  // no longer finds its order.
  order.checkout_token = crypto.randomUUID()
  return checkoutRecord(order, language(call), call.origin)
}

/**
 * Each request of a checkout page comes through here, also the ones that settle the payment. A
 * token that was replaced and an order that is no longer unpaid get the same answer.
 */
function paymentOf({ world, path }: Call): Order {
  const order = world.billing.orders.find(({ checkout_token }) => checkout_token === path.token)
  if (order && isUnpaid(order)) return order
  throw new BackendError(
    'account.billing.resource_not_found',
    'This payment is over, or goes on in another page. Look at the order in the application.',
  )
}

/**
 * An amount of 1250 in USD becomes "USD 12.50".
 */
const money = ({ currency, amount_minor }: Order) => `${currency} ${(amount_minor / 100).toFixed(2)}`

function describePayment(call: Call) {
  const order = paymentOf(call)
  // An order that matches no catalogue product is shown simply as "Credits".
  const product = findProduct(order.product_key)
  return { order_no: order.order_no, name: product ? textIn(product.name, 'en') : 'Credits', amount: money(order) }
}

function settlePayment(call: Call, state: 'paid' | 'payment_failed') {
  const order = paymentOf(call)
  order.state = state
  // A declined payment leaves `paid_at` alone. Invoices depend on this field rather than on
  // `state`, so it must be set together with "paid".
  if (state === 'paid') order.paid_at = call.now
  return { state }
}

/**
 * The id goes back into the path of the file route, where `documentFor` takes it apart again.
 */
const documentAddress = ({ origin }: Call, id: string) => ({
  download_url: `${origin}/api/account/invoices/${id}/file`,
})

function documentOf(call: Call, kind: 'receipt' | 'invoice') {
  const order = findOrder(call.world, call.path.orderNo)
  // A receipt is given for any order, an invoice just for a paid one. `documentFor` applies the
  // same rule when the file is fetched; the two must stay in step.
  if (kind === 'invoice' && !order.paid_at) {
    throw new BackendError('account.invoice.not_found', 'An order that is not paid has no invoice.')
  }
  return documentAddress(call, `${kind}-${order.order_no}`)
}

function listInvoices({ world }: Call) {
  // Each paid order has one invoice, whose id is made from the order number. Nothing has to be
  // saved when a payment succeeds.
  const paid = world.billing.orders.filter(({ paid_at }) => paid_at !== null)
  return { items: paid.map(({ order_no }) => ({ invoice_id: `invoice-${order_no}`, order_no })) }
}

function documentFor({ world, path }: Call) {
  // Splits an id such as "invoice-123" into "invoice" and "123". Just the first two pieces are
  // kept, so an order number must not contain a hyphen.
  const [kind, orderNo] = path.invoiceId!.split('-', 2)
  const order = world.billing.orders.find(({ order_no }) => order_no === orderNo)
  // A kind other than the two known ones counts as a document that does not exist.
  const exists = order && (kind === 'receipt' || (kind === 'invoice' && order.paid_at !== null))
  if (!exists) throw new BackendError('account.invoice.not_found', 'There is no such document.')
  return { kind, order }
}

function getInvoice(call: Call) {
  // Called for its check alone: it throws before an address is given out for a document that does
  // not exist.
  documentFor(call)
  return documentAddress(call, call.path.invoiceId!)
}

function downloadDocument(call: Call) {
  const { kind, order } = documentFor(call)
  const { account, billing } = call.world
  const product = findProduct(order.product_key)
  // The title of the invoice profile names the customer, with the username in its place while the
  // title is empty. The line for the payment can say "not paid", since receipts exist for unpaid
  // orders.
  const lines = [
    `SIMULATED ${kind?.toUpperCase()}: no money was charged`,
    '',
    `Order     ${order.order_no}`,
    `Customer  ${billing.invoice_profile.title || account.username}`,
    `Product   ${product ? textIn(product.name, 'en') : 'Credits'}`,
    `Amount    ${money(order)}`,
    `Paid      ${order.paid_at ? new Date(order.paid_at).toISOString() : 'not paid'}`,
    '',
  ]
  return answerText(`simulated-${kind}-${order.order_no}.txt`, lines.join('\n'))
}

/** What the virtual cloud has computed for the account. */
function consumption({ world, now }: Call) {
  // A training names its GPU by type and a run by name, hence the two different lookups.
  const trainings = trainingsOf(world, 'cloud').map((task) => ({
    task,
    service: 'training',
    gpu: CLOUD_GPUS.find(({ gpuType }) => gpuType === task.data.gpuType),
  }))
  const runs = tasksOf(world, 'run')
    .filter(({ data }) => data.gpu !== '')
    .map((task) => ({ task, service: 'inference', gpu: CLOUD_GPUS.find(({ name }) => name === task.data.gpu) }))
  // Keeps what has been charged and what is still going on. A task that ended without a charge is
  // left out. The latest start comes first.
  return [...trainings, ...runs]
    .filter(({ task }) => task.data.usedCredits !== null || !hasEnded(task, now))
    .sort((one, other) => other.task.startedAt - one.task.startedAt)
    .map(({ task, service, gpu }) => {
      // Null means not yet charged. That alone decides between "running" and "settled", and
      // whether the three fields about the result are present. A requested stop counts as the
      // finish; otherwise it is the end of the last phase.
      const { usedCredits } = task.data
      // The billed time is worked back from the charge: 50 credits at a rate of 200 an hour give
      // 3600 * 50 / 200 = 900 seconds. A GPU that is not in the list has rate 0, and the duration
      // is then 0 instead of a division by zero.
      const rate = ledgerPrice(gpu?.price ?? 0)
      return {
        usage_id: task.id,
        service,
        gpu_name: gpu?.label,
        account_type: 'personal',
        credits_per_hour: rate,
        state: usedCredits === null ? 'running' : 'settled',
        created_at: new Date(task.startedAt).toISOString(),
        ...(usedCredits !== null && {
          actual_credits: usedCredits,
          // The virtual work takes seconds; what is billed is the time that it stands for.
          actual_duration_seconds: rate ? Math.round((3600 * usedCredits) / rate) : 0,
          finished_at: new Date(task.stopRequestedAt ?? task.phases.at(-1)!.endsAt).toISOString(),
        }),
      }
    })
}

function getUsage(call: Call) {
  // Running work has no final credits or duration yet and would add nothing to the sums.
  const settled = consumption(call).filter(({ state }) => state === 'settled')
  // Taken from the records themselves, so a service without settled work is absent rather than
  // listed with zeros.
  const services = [...new Set(settled.map(({ service }) => service))]
  return {
    items: services.map((service) => {
      const records = settled.filter((record) => record.service === service)
      return {
        service,
        credits: records.reduce((sum, { actual_credits = 0 }) => sum + actual_credits, 0),
        duration_seconds: records.reduce((sum, { actual_duration_seconds = 0 }) => sum + actual_duration_seconds, 0),
      }
    }),
  }
}

function listSubscriptions(call: Call) {
  // The stored start is a number and goes out as ISO text. Each subscription's product must still
  // be in the catalogue, because its name is read without a check.
  return {
    items: call.world.billing.subscriptions.map(({ started_at, ...subscription }) => ({
      ...subscription,
      display_name: textIn(findProduct(subscription.product_key)!.name, language(call)),
      started_at: new Date(started_at).toISOString(),
    })),
  }
}

function cancelSubscription({ world, path, body }: Call) {
  requiredText(body, 'idempotency_key')
  const subscription = world.billing.subscriptions.find(
    ({ subscription_id }) => subscription_id === path.subscriptionId,
  )
  if (!subscription) throw new BackendError('account.billing.resource_not_found', 'There is no such subscription.')
  // Cancelling twice gives the same result, so a repeated request needs no special treatment. The
  // subscription stays in the list with its new status.
  subscription.status = 'cancelled'
  return subscription
}

function quoteUpgrade({ query }: Call) {
  // Throws for a product that is not a subscription. The quote is the full dollar price; nothing
  // is deducted for what the account already has.
  const product = soldProduct(query.get('product_key'), 'subscription')
  return { product_key: product.key, pay_amount_usd_minor: product.dollars, pay_currency: 'USD' }
}

function upgrade(call: Call) {
  const { world, now, body, origin } = call
  const product = soldProduct(body.product_key, 'subscription')
  // Goes the same way as a purchase of credits: the order is placed first and paid on the checkout
  // page. Braintree is the one accepted method, which is why the dollar price applies.
  const order = placeOrder(world, now, {
    product_key: product.key,
    payment_method: oneOf(body, 'payment_method', ['braintree']),
    amount_minor: product.dollars,
    credits: ledgerPrice(product.credits),
    idempotency_key: requiredText(body, 'idempotency_key'),
  })
  return checkoutRecord(order, language(call), origin)
}

function listBenefits({ world }: Call) {
  // Claims are the grants that came from codes; no separate list of them is kept.
  const redeemed = world.billing.grants.filter(({ source }) => source === 'redemption')
  return {
    rules: [
      { reward_type: 'credits', title: `Simulated codes: ${SIMULATED_CODES.map(({ code }) => code).join(', ')}` },
    ],
    claims: redeemed.map(redemptionRecord),
  }
}

function previewRedemption({ query }: Call) {
  // A code that is unknown or expired gives an empty answer here, not an error, and nothing is
  // changed. `redeem` is the one that says what is wrong.
  const found = SIMULATED_CODES.find(({ code, over }) => code === query.get('code')?.trim() && !over)
  return found ? { reward_type: 'credits', credits: found.credits } : {}
}

const DAY_MS = 24 * 3600 * 1000

function redeem({ world, now, body }: Call) {
  const entered = requiredText(body, 'code')
  const idempotency_key = requiredText(body, 'idempotency_key')
  const found = SIMULATED_CODES.find(({ code }) => code === entered)
  if (!found) {
    throw new BackendError('account.billing.redemption_code_invalid', 'The simulated cloud does not know this code.')
  }
  if (found.over) throw new BackendError('account.billing.redemption_code_expired', 'This code has expired.')
  if (body.expected_reward_type !== undefined && body.expected_reward_type !== 'credits') {
    throw new BackendError('account.billing.redemption_reward_type_mismatch', 'This code gives credits.')
  }
  // The grant keeps the code as its reference, so a code can be redeemed once in this world. The
  // same idempotency key means the request was repeated, and the first grant is returned; a
  // different key is a second attempt and is refused.
  const earlier = world.billing.grants.find(({ reference }) => reference === entered)
  if (earlier?.idempotency_key === idempotency_key) return redemptionRecord(earlier)
  if (earlier) {
    throw new BackendError('account.billing.redemption_code_already_claimed', 'This code has been used before.')
  }
  // The time runs from the moment of redemption: a code worth 30 days expires 30 * 86,400,000 ms
  // after `now`.
  const expires_at = new Date(now + found.days * DAY_MS).toISOString()
  // `as const` keeps the source as the literal "redemption" instead of any string.
  const grant = { source: 'redemption', reference: entered, credits: found.credits, expires_at } as const
  return redemptionRecord(grantCredits(world, now, { ...grant, idempotency_key }))
}

function changeUsageSettings({ world: { billing }, body }: Call) {
  const { allow_extra_usage, expected_version } = body
  // Null is a valid third value, but a missing field is refused.
  if (allow_extra_usage !== null && typeof allow_extra_usage !== 'boolean') {
    throw invalidRequest('"allow_extra_usage" must be true, false or null.')
  }
  const { version } = billing.usage_settings
  // Guards against two pages overwriting each other. If both read version 3, the first change
  // makes it 4 and the second, still expecting 3, gets a 409. A request that names no version
  // skips the check.
  if (expected_version !== undefined && expected_version !== version) {
    throw new BackendError('account.billing.request_failed', 'The settings were changed meanwhile.', { status: 409 })
  }
  billing.usage_settings = { allow_extra_usage, version: version + 1 }
  return billing.usage_settings
}

const PROFILE_FIELDS = ['title', 'tax_id', 'email', 'address']

function changeInvoiceProfile({ world: { billing }, body }: Call) {
  // Changes just the fields that were sent; the others keep their value, or become empty text if
  // they never had one. Fields outside the list are ignored.
  for (const field of PROFILE_FIELDS) {
    billing.invoice_profile[field] = optionalText(body, field) ?? billing.invoice_profile[field] ?? ''
  }
  return billing.invoice_profile
}
