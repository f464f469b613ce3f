/*
 * Drives the billing routes of a simulated backend from order to credits, with its checkout page,
 * redemption codes, receipts and subscriptions. Each test starts its own backend through
 * signedInBackend and gets shorthands for buying, syncing and reading the balance. The order of
 * steps matters: an order is placed, paid through its page, and then needs simulated time, moved
 * on by pass in milliseconds, before its credits arrive. Where a refusal is expected, ask is used,
 * because the status and the error code are needed.
 */
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'

const TOP_UP = 'POST /api/account/credits/topup'

async function signedInBackend() {
  const backend = await startBackend('signed-in')
  const buy = (key: string, more: object = {}) =>
    backend.result(TOP_UP, {
      product_key: 'credits_starter',
      payment_method: 'braintree',
      idempotency_key: key,
      ...more,
    })
  const sync = ({ order_no }: { order_no: string }) =>
    backend.result(`POST /api/account/billing/orders/${order_no}/sync`, {})
  const balance = async () => (await backend.result('GET /api/account')).credits_remaining
  return { ...backend, buy, sync, balance }
}

/**
 * Checkout and download addresses come with their origin, while requests here are written with the
 * path alone.
 */
const pageOf = (address: string) => new URL(address).pathname

test('credits come once, and only after the payment on its page', async () => {
  const { ask, balance, buy, pass, result, sync } = await signedInBackend()
  const before = await balance()
  const order = await buy('one')
  expect(await buy('one')).toMatchObject({ order_no: order.order_no })
  expect(await buy('two')).not.toMatchObject({ order_no: order.order_no })
  // A minute is far more than the 1.5 s of fulfilment, but that delay counts from the payment, so
  // waiting alone must change nothing.
  await pass(60_000)
  expect(await sync(order)).toMatchObject({ billing_status: 'pending_payment' })
  expect(await balance()).toBe(before)

  const page = pageOf(order.checkout_url)
  expect((await ask(`GET ${page}`)).bytes.toString()).toMatch('Simulated payment')
  await result(`POST ${page}/pay`)
  // Paid but not yet fulfilled: less than 1.5 s has passed since the payment.
  expect(await sync(order)).toMatchObject({ billing_status: 'paid', cancelable: false })
  expect((await ask(`POST ${page}/pay`)).status).toBe(404)
  await pass(60_000)
  expect(await sync(order)).toMatchObject({ billing_status: 'fulfilled' })
  // The order was synced several times and its key sent twice, yet the credits are added once.
  // Order two was never paid and adds nothing.
  expect(await balance()).toBe(before + order.credit_delta)
})

test('another try replaces the page, and an order that is over takes no money', async () => {
  const { ask, buy, result, sync } = await signedInBackend()
  const order = await buy('one')
  const path = `/api/account/billing/orders/${order.order_no}`
  await result(`POST ${pageOf(order.checkout_url)}/decline`)
  expect(await sync(order)).toMatchObject({ billing_status: 'payment_failed' })
  const again = await result(`POST ${path}/retry-checkout`, {})
  // The retry gave the order a new page, so the first address must stop taking payments.
  expect((await ask(`POST ${pageOf(order.checkout_url)}/pay`)).status).toBe(404)
  await result(`POST ${path}/cancel`, {})
  expect((await ask(`POST ${pageOf(again.checkout_url)}/pay`)).status).toBe(404)
  for (const operation of ['cancel', 'retry-checkout']) {
    // A cancelled order is no longer unpaid, so it can be neither cancelled again nor retried.
    expect((await ask(`POST ${path}/${operation}`, {})).json.code).toBe(1214)
  }
})

test('a code counts once, and its credits go when they expire', async () => {
  const { ask, balance, pass, result } = await signedInBackend()
  const before = await balance()
  const path = 'POST /api/account/billing/benefits/redemptions'
  const redemption = { code: 'SIMULATED-500', idempotency_key: 'a' }
  const grant = await result(path, redemption)
  expect(await result(path, redemption)).toEqual(grant)
  expect(await balance()).toBe(before + grant.credit_delta)
  // The same key returned the same grant above. A new key makes this a second use of the code,
  // which is refused.
  expect((await ask(path, { ...redemption, idempotency_key: 'b' })).json.code).toBe(1217)
  expect((await ask(path, { ...redemption, code: 'SIMULATED-EXPIRED' })).json.code).toBe(1222)
  expect((await ask(path, { ...redemption, code: 'guessed' })).json.code).toBe(1215)
  // The code's credits last 30 days, so 31 days end them, and the older gift's as well.
  await pass(31 * 24 * 3600 * 1000)
  const { account, billing } = await result('GET /simulator/world')
  // Grants are kept newest first: the redemption is at index 0 and the gift that was there before
  // it at index 1.
  const [, olderGift] = billing.grants
  expect(account.credits_remaining).toBe(before - olderGift.credits)
})

test('a document says what was paid, and that nothing was', async () => {
  const { ask, buy, result } = await signedInBackend()
  const order = await buy('one')
  const path = `/api/account/billing/orders/${order.order_no}`
  expect((await ask(`POST ${path}/receipt`, {})).json.code).toBe(1205)
  await result(`POST ${pageOf(order.checkout_url)}/pay`)
  const { download_url } = await result(`POST ${path}/receipt`, {})
  const document = await ask(`GET ${pageOf(download_url)}`)
  expect(document.headers['content-disposition']).toMatch(order.order_no)
  // The s flag lets the dot cross line breaks, as title and amount may stand on different lines.
  expect(document.bytes.toString()).toMatch(/SIMULATED INVOICE.*USD 1\.49/s)
})

test('a plan is bought, listed and ended', async () => {
  const { ask, pass, result } = await signedInBackend()
  const quote = await result('GET /api/account/billing/upgrade-quote?product_key=plan_monthly')
  const order = await result('POST /api/account/billing/upgrades', {
    product_key: 'plan_monthly',
    payment_method: 'braintree',
    idempotency_key: 'plan',
  })
  expect(order.amount_usd_minor).toBe(quote.pay_amount_usd_minor)
  await result(`POST ${pageOf(order.checkout_url)}/pay`)
  // The subscription is created when the order is fulfilled, not when it is paid, so the list is
  // read only after this.
  await pass(10_000)
  const [plan] = (await result('GET /api/account/billing/subscriptions')).items
  const ended = { reason: 'user_cancelled', idempotency_key: 'end' }
  await result(`POST /api/account/billing/subscriptions/${plan.subscription_id}/cancel`, ended)
  expect((await result('GET /api/account/billing/subscriptions')).items).toMatchObject([{ status: 'cancelled' }])
  // A plan has a route of its own, and the one for credits refuses its key.
  expect(
    (await ask(TOP_UP, { product_key: 'plan_monthly', payment_method: 'wxpay', idempotency_key: 'x' })).json.code,
  ).toBe(1203)
})
