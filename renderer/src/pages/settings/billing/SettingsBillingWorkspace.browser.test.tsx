/*
 * Runs the billing page in a real browser against a scripted backend and checks what the operator
 * sees and which requests go out. Each test adjusts the shared answers and account, opens the page
 * through open(), and then settles deferred answers in the order it wants to examine. Most of the
 * cases are about money: lost, late or doubled answers must not lead to a second charge. The tests
 * share one region answer that the last of them gives, so their order matters.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BackendStartupProvider } from '../../../app/contexts/BackendStartupContext'
import { CloudAccountProvider } from '../../../app/contexts/CloudAccountContext'
import { useAsyncAction } from '../../../shared/hooks/useAsyncAction'
import { setLanguage, t } from '../../../shared/i18n'
import { ToastPortal } from '../../../shared/kit/ToastPortal'
import { useActionToastFeedback } from '../../../shared/kit/toast'
import { connectBackend, later, nobodyThere, refusal } from '../../backend.fixture'
import { readSettingsAccount } from '../data/settingsAccount'
import { openChargeOf } from './openCharge'
import { SettingsBillingWorkspace } from './SettingsBillingWorkspace'

/**
 * Carries two prices in minor units: 199 is 1.99 in US dollars, and 990 is the 9.90 yuan that the
 * last test expects to see.
 */
const PACKAGE = {
  product_key: 'p1',
  product_type: 'grant',
  credits: 68493,
  amount_usd_minor: 199,
  amount_minor: 990,
  label: 'Starter',
}
const TOP_UP = 'POST /api/account/credits/topup'
const ORDERS = '/api/account/billing/orders'

// Read when the page's code loads.
vi.hoisted(() => vi.stubEnv('VITE_REGION_SERVICE_URL', 'https://region.example'))
/**
 * Stays open until the last test answers it, so the tests before that run with the region unknown.
 */
const region = later()

/**
 * Keyed by method and path. A value is either the answer itself or a function that makes one,
 * which may also throw or stay pending. Tests replace entries while the page is open and count on
 * the next request seeing the change.
 */
let answers: Parameters<typeof connectBackend>[0]
/**
 * Read at each render of Screen, so a test has to change it before it opens the page.
 */
let account: Record<string, unknown>
const openExternalUrl = vi.fn(async () => true)
const reloadSettings = vi.fn()

// Builds account and answers anew, because the tests change both in place.
beforeEach(() => {
  setLanguage('en')
  openExternalUrl.mockClear()
  reloadSettings.mockClear()
  account = {
    billing_provider: 'billing_bff',
    capabilities: { creditTopup: true },
    payment_options: [
      { id: 'braintree', available: true, currency: 'USD' },
      { id: 'wxpay', available: true, currency: 'USD' },
    ],
    payment_methods: [{ payment_method_id: 'card', is_default: true }],
  }
  answers = {
    'GET /timezone': () => region.answer,
    'GET /api/account/billing/products': { items: [PACKAGE] },
    'GET /api/account/billing/benefits': {},
    'GET /api/account/billing/consumption-records': [],
    'GET /api/account/billing/usage': [],
    'GET /api/account/billing/grants': [],
    [`GET ${ORDERS}`]: [],
  }
})

// Empties the browser's storage, so that nothing a test leaves there reaches the next one.
afterEach(() => {
  localStorage.clear()
})

/**
 * Plays the part of the settings page around the workspace: it supplies the action, shows its
 * messages as toasts and passes in an account that is signed in.
 */
function Screen() {
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'feedback' })
  const session = { cloud: { authenticated: true }, awaited: false, unclear: false }
  return (
    <SettingsBillingWorkspace
      active
      packages={{ value: [PACKAGE], loading: false, missing: false }}
      account={readSettingsAccount({ status: 'ready', data: account }, session, t)}
      language="en"
      action={action}
      reloadSettings={reloadSettings}
      onOpenCloudAuth={() => {}}
      onOrderDetailShown={() => {}}
    />
  )
}

/**
 * The backend is connected before the page is drawn, since the first requests go out on mounting.
 * StrictMode mounts effects twice in development, so the tests also run under repeated effects.
 */
async function open() {
  const backend = connectBackend(answers, { openExternalUrl })
  const screen = await render(
    <StrictMode>
      <BackendStartupProvider>
        <CloudAccountProvider>
          <Screen />
        </CloudAccountProvider>
      </BackendStartupProvider>
      <ToastPortal />
    </StrictMode>,
  )
  // It waits for the catalog, without which nothing is sold.
  await expect.element(button('Enter code')).toBeEnabled()
  // Picks the bodies of one operation out of the recorded changes, so its length is the number of
  // times that request was sent.
  const sent = (operation: string) => backend.changes.filter(([name]) => name === operation).map(([, body]) => body)
  return { ...backend, sent, leave: screen.unmount }
}

/**
 * A locator looks for its element when it is used and not when it is made, so these can be shared
 * by all tests.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const buy = button('Buy · Starter')
const confirm = button('Continue to secure payment')
const agreement = page.getByRole('checkbox')
/**
 * Takes the first match, because the same words may stand in several places and a locator that
 * finds more than one element is an error.
 */
const said = (text: string) => expect.element(page.getByText(text).first()).toBeVisible()
const gone = (text: string) => expect.element(page.getByText(text)).not.toBeInTheDocument()

const AWAITING = 'Waiting for payment…'
const PAID = 'Payment confirmed; your order is being fulfilled…'
/**
 * The extra fields are spread last and win over the defaults: order('A', 'paid', { checkout_url:
 * '' }) is a paid order with nowhere to pay.
 */
const order = (order_no: string, billing_status: string, more = {}) => ({
  ...{ order_no, billing_status, product_key: 'p1', payment_method: 'braintree' },
  ...{ checkout_url: `https://pay.example/${order_no}`, amount_usd_minor: 199, payment_currency: 'USD', ...more },
})

test('an order whose answer was lost is taken up, and no second one placed', async () => {
  answers[`GET ${ORDERS}`] = [order('SR0', 'closed')]
  // First the list gains SR1, then the request fails: the order was placed and only the answer got
  // lost. SR0 is listed before and after, so SR1 is the one that is new.
  answers[TOP_UP] = () => {
    answers[`GET ${ORDERS}`] = [order('SR1', 'pending_payment'), order('SR0', 'closed')]
    nobodyThere()
  }
  answers[`POST ${ORDERS}/SR1/retry-checkout`] = order('SR1', 'pending_payment')
  answers[`POST ${ORDERS}/SR1/sync`] = order('SR1', 'pending_payment')
  const { sent } = await open()
  await buy.click()
  await agreement.click()
  await confirm.click()
  await said(AWAITING)
  // One request to buy is the point here. The payment address comes from asking for the checkout
  // of SR1 again.
  expect(sent(TOP_UP)).toHaveLength(1)
  expect(openExternalUrl).toHaveBeenCalledWith('https://pay.example/SR1')
})

test('a list without an answer holds back no purchase', async () => {
  // This answer is never given, so the purchase dialog has to open while the usage is still
  // loading.
  answers['GET /api/account/billing/usage'] = () => later().answer
  await open()
  await buy.click()
  await said('Confirm credit top-up')
})

test('a document that does not come holds up neither a purchase nor another document', async () => {
  // Two paid orders: the document of A never arrives, while B is answered at once but without an
  // address. A shared busy state would block the second press.
  answers[`GET ${ORDERS}`] = ['A', 'B'].map((number) => ({ ...order(number, 'paid'), status: 'paid' }))
  answers[`POST ${ORDERS}/A/receipt`] = () => later().answer
  answers[`POST ${ORDERS}/B/receipt`] = {}
  await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  const [first, second] = [button('Download invoice').first(), button('Download invoice').last()]
  // The first button has to be seen busy before the second is pressed, or the two downloads would
  // not overlap.
  await first.click()
  await expect.element(first).toBeDisabled()
  await second.click()
  await said('This invoice is not downloadable yet')
  await page.getByRole('tab', { name: 'Credits' }).click()
  await expect.element(buy).toBeEnabled()
})

test('whoever has left while an order was placed is led to no payment', async () => {
  const creation = later()
  answers[TOP_UP] = () => creation.answer
  const { requests } = await open()
  await buy.click()
  await agreement.click()
  await confirm.click()
  // Leaves the dialog while the order is still being created.
  await userEvent.keyboard('{Escape}')
  // Marks how many requests there were, so that the read of the history after the answer is not
  // confused with the one at the start.
  const readsBefore = requests.length
  creation.give(order('L', 'pending_payment'))
  // The history is read again, in which the order waits.
  await expect.poll(() => requests.slice(readsBefore)).toContain(`GET ${ORDERS}`)
  // Checked after the history was read again, which shows that the answer has been dealt with.
  // Checked earlier, it would pass merely because nothing had happened yet.
  expect(openExternalUrl).not.toHaveBeenCalled()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('two presses place one order, and only billing says that it is fulfilled', async () => {
  // Both answers are held back, so the second press falls into the time when the order is being
  // created, and paying can be told from fulfilling.
  const creation = later()
  const fulfillment = later()
  answers[TOP_UP] = () => creation.answer
  answers[`POST ${ORDERS}/A/sync`] = () => fulfillment.answer
  const { sent, trackAnalyticsEvent } = await open()
  await buy.click()
  // Nothing can be bought before the agreement is ticked.
  await expect.element(confirm).toBeDisabled()
  await agreement.click()
  await confirm.dblClick()
  creation.give(order('A', 'pending_payment'))
  await said(AWAITING)
  expect(sent(TOP_UP)).toEqual([
    { product_key: 'p1', payment_method: 'braintree', idempotency_key: expect.stringMatching(/^desktop-package-/) },
  ])
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith('https://pay.example/A')
  // An order that waits for payment changes no balance, so the settings are read again only after
  // billing reports it fulfilled.
  expect(reloadSettings).not.toHaveBeenCalled()

  fulfillment.give(order('A', 'fulfilled'))
  await said('Order fulfilled; your entitlements are now active.')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(reloadSettings).toHaveBeenCalled()
  expect(trackAnalyticsEvent.mock.calls.map(([name]) => name)).toEqual(['service_purchase', 'service_purchase_success'])
})

test('an order that is paid never asks for money again, whatever late answers say', async () => {
  // Each status request gets an answer of its own, which lets a later one be answered before an
  // earlier one.
  const syncs: ReturnType<typeof later>[] = []
  const code = { payment_method: 'wxpay', wx_pay_qr: 'weixin://pay/A' }
  answers[TOP_UP] = order('A', 'pending_payment', code)
  answers[`POST ${ORDERS}/A/sync`] = () => {
    syncs.push(later())
    return syncs.at(-1)!.answer
  }
  await open()
  await buy.click()
  await page.getByRole('radio', { name: 'WeChat' }).click()
  await agreement.click()
  await confirm.click()
  await expect.element(page.getByAltText('WeChat payment QR code')).toBeVisible()
  await expect.poll(() => syncs.length).toBeGreaterThan(0)
  // A copy, because syncs goes on growing. These are the requests sent before the press on the
  // button.
  const early = [...syncs]
  await button('Check status').click()
  await expect.poll(() => syncs.length).toBeGreaterThan(early.length)
  // The newest request says paid, and after it the older ones still say pending. Whoever simply
  // believed the last answer to arrive would show the payment code again.
  syncs.at(-1)!.give(order('A', 'paid', code))
  await said(PAID)
  for (const sync of early) sync.give(order('A', 'pending_payment', code))
  await expect.element(button('Check status')).toBeEnabled()
  // Waits for a frame, so that a wrong change caused by the old answers would be on the screen
  // before the checks.
  await new Promise((resolve) => requestAnimationFrame(resolve))
  await said(PAID)
  await expect.element(page.getByAltText('WeChat payment QR code')).not.toBeInTheDocument()
})

test('the end of an earlier order does not close the next purchase', async () => {
  const sync = later()
  answers[TOP_UP] = order('A', 'pending_payment')
  answers[`POST ${ORDERS}/A/sync`] = () => sync.answer
  await open()
  await buy.click()
  await agreement.click()
  await confirm.click()
  await said(AWAITING)
  // Closes the dialog while the status request of A is still open, and the next line begins
  // another purchase.
  await button('Check later').click()
  await buy.click()
  sync.give(order('A', 'fulfilled'))
  await said('Order fulfilled; your entitlements are now active.')
  await said('Confirm credit top-up')
  // The new purchase must still be open and untouched: the end of A neither closes it nor ticks
  // its agreement.
  await expect.element(agreement).not.toBeChecked()
})

test('a payment that cannot be opened says so, and the order can still be called off', async () => {
  answers[TOP_UP] = order('A', 'pending_payment')
  answers[`POST ${ORDERS}/A/sync`] = order('A', 'pending_payment')
  // Cancelling also changes what the status request answers, so that a check afterwards does not
  // report the order as pending again.
  answers[`POST ${ORDERS}/A/cancel`] = () => {
    answers[`POST ${ORDERS}/A/sync`] = order('A', 'closed')
    return order('A', 'closed')
  }
  // Fails for one call only; after that the mock opens pages again.
  openExternalUrl.mockResolvedValueOnce(false)
  await open()
  await buy.click()
  await agreement.click()
  await confirm.click()
  await said('Could not open the secure payment page.')
  await gone('Secure payment opened in your browser')
  await button('Cancel order').click()
  await said('This order could not be completed. Create a new payment order.')
  await expect.element(button('Check status')).not.toBeInTheDocument()
})

test('an order from the list that was paid meanwhile opens no payment', async () => {
  // The list is read before the payment and still shows the order as pending, while both requests
  // below already answer that it is paid.
  const unpaid = order('A', 'pending_payment', { display_name: 'Member', product_type: 'subscription' })
  answers[`GET ${ORDERS}`] = [unpaid]
  answers[`POST ${ORDERS}/A/retry-checkout`] = order('A', 'paid', { checkout_url: '' })
  answers[`POST ${ORDERS}/A/sync`] = order('A', 'paid')
  await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  await button('Continue payment').click()
  await said(PAID)
  await said('Complete subscription payment')
  // With the order paid there is nothing to open, though the press was on the button to continue
  // the payment.
  expect(openExternalUrl).not.toHaveBeenCalled()
})

test('a code is redeemed under one key until it is accepted or changed', async () => {
  const path = 'POST /api/account/billing/benefits/redemptions'
  // Three tries follow: the first gets no answer, the second is refused, and the third, with
  // another code, is accepted.
  answers[path] = nobodyThere
  const { sent } = await open()
  await button('Enter code').click()
  await userEvent.keyboard('SECRET{Enter}')
  await expect.poll(() => sent(path)).toHaveLength(1)
  // The button is disabled during a try, so this waits for the end of the first before the answer
  // is exchanged.
  await expect.element(button('Confirm')).toBeEnabled()
  answers[path] = refusal(1215)
  await button('Confirm').click()
  await expect.poll(() => sent(path)).toHaveLength(2)
  await expect.element(button('Confirm')).toBeEnabled()
  answers[path] = {}
  await userEvent.fill(page.getByRole('textbox'), 'OTHER')
  await button('Confirm').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const keys = sent(path).map((body) => (body as { idempotency_key: string }).idempotency_key)
  // The repeated code keeps its key, so billing can recognise the same request. The changed code
  // gets a new one, and no key contains the code itself.
  expect(keys[0]).toBe(keys[1])
  expect(keys[2]).not.toBe(keys[0])
  expect(keys.join()).not.toMatch('SECRET')
})

describe('a saved card', () => {
  // The charged order as billing lists it. The other one, B, stands for a purchase of the same
  // package made before.
  const paid = { order_no: 'A', product_key: 'p1', billing_status: 'paid' }
  const earlier = { ...paid, order_no: 'B' }
  const charged = () => said('Credit top-up completed')
  const keysOf = (orders: unknown[]) => orders.map((order) => (order as { idempotency_key: string }).idempotency_key)
  /** A charge whose answer was lost with the page that waited for it. */
  const leaveCharge = () => openChargeOf('', 'p1').keep({ idempotencyKey: 'lost', ordersBefore: ['B'] })

  // Stands still, so that no busy machine makes two presses of a double one.
  let clock = 1e9
  // Moves the clock on by 1000 ms, enough for the next press to count as a new one and not as the
  // second half of a double click.
  function secondPressIsOver() {
    clock += 1000
  }

  // Runs after the outer setup, so it changes a fresh account. The clock is not reset between
  // tests and has to be moved on, or the first press would follow too closely on the last one of
  // the test before.
  beforeEach(() => {
    secondPressIsOver()
    account.billing_provider = 'local'
    account.credits_remaining = 500
    answers['GET /api/account'] = () => account
  })

  // The clock is stopped only after the page has opened, so that loading runs on real time.
  async function openAtRest() {
    const screen = await open()
    vi.spyOn(performance, 'now').mockImplementation(() => clock)
    return screen
  }

  test('is charged once by two presses, however fast the answer is', async () => {
    answers[TOP_UP] = {}
    const { sent } = await openAtRest()
    await buy.click()
    await charged()
    // The charge is already finished, so no busy state holds this press back. It is dropped
    // because the clock has not moved since the first.
    await buy.click()
    expect(sent(TOP_UP)).toHaveLength(1)
    secondPressIsOver()
    await buy.click()
    await expect.poll(() => sent(TOP_UP)).toHaveLength(2)
    // The later press is a purchase of its own and needs a key of its own.
    expect(new Set(keysOf(sent(TOP_UP))).size).toBe(2)
  })

  test('is known to be charged when a new order shows it, though the answer was lost', async () => {
    answers[`GET ${ORDERS}`] = [earlier]
    answers[TOP_UP] = () => {
      // The new order carries a creation time far in the past, so it has to be recognised by not
      // having been listed before, and not by its time.
      answers[`GET ${ORDERS}`] = [{ ...paid, created_at: '2020-01-01T00:00:00Z' }, earlier]
      nobodyThere()
    }
    const { sent } = await openAtRest()
    await buy.click()
    await charged()
    answers[TOP_UP] = {}
    secondPressIsOver()
    await buy.click()
    await expect.poll(() => sent(TOP_UP)).toHaveLength(2)
    // Once the first charge is known to have gone through, its key is used up, and the next
    // purchase gets another.
    expect(new Set(keysOf(sent(TOP_UP))).size).toBe(2)
  })

  test('is not charged again when its order is found later', async () => {
    leaveCharge()
    // The kept charge knew only B. Order A is for the same package and was not there before, so it
    // is the result of that charge.
    answers[`GET ${ORDERS}`] = [paid, earlier]
    const { sent } = await openAtRest()
    await buy.click()
    await said('Your last purchase of “Starter” went through after all. Nothing was charged just now.')
    expect(sent(TOP_UP)).toEqual([])
  })

  test('is charged again only after a question when no order of it exists, and under its key', async () => {
    leaveCharge()
    answers[TOP_UP] = {}
    // The credits have risen, and for other reasons.
    account.credits_remaining = 900
    // None of these proves the charge: C is for another package, D is a refund, and B was there
    // before. The higher credits must not count as proof either.
    answers[`GET ${ORDERS}`] = [
      { ...paid, order_no: 'C', product_key: 'p2' },
      { ...paid, order_no: 'D', type: 'refund', billing_status: 'fulfilled' },
      earlier,
    ]
    const { sent } = await openAtRest()
    await buy.click()
    await said('Pay again?')
    expect(sent(TOP_UP)).toEqual([])
    await button('Pay again').click()
    await charged()
    // The key of the lost charge is used again, so that both tries can be recognised as one
    // purchase.
    expect(keysOf(sent(TOP_UP))).toEqual(['lost'])
  })

  test('is charged again only after a question, and under its key, when the backend could not tell', async () => {
    // A failure that leaves open whether the card was charged, unlike a refusal.
    const unclear = { code: 1042, msg: '', result: null, detail: { name: 'system.cloud.request_timeout' } }
    answers[TOP_UP] = () => Response.json(unclear, { status: 400 })
    const { sent } = await openAtRest()
    // Replaced after opening and before the press, so that only the waiting after the charge is
    // shortened. Other clocks are left alone.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // Gives the real timers back even if the test stops before it does so itself.
    onTestFinished(() => void vi.useRealTimers())
    await buy.click()
    await expect.poll(() => sent(TOP_UP)).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(11_000)
    vi.useRealTimers()
    await expect.element(page.getByText(/timed out/)).toBeVisible()
    secondPressIsOver()
    await buy.click()
    await said('Pay again?')
    // Still one: the question is asked before anything is sent.
    expect(sent(TOP_UP)).toHaveLength(1)
    answers[TOP_UP] = {}
    await button('Pay again').click()
    await charged()
    expect(new Set(keysOf(sent(TOP_UP))).size).toBe(1)
  })

  test('is known to be charged also by who has left meanwhile', async () => {
    const late = later()
    answers[TOP_UP] = () => late.answer
    const { sent, leave } = await openAtRest()
    await buy.click()
    await expect.poll(() => sent(TOP_UP)).toHaveLength(1)
    // Takes the whole page away, toasts included, while the charge is still open. A new toast
    // portal is then drawn alone, so the message can only come from work that outlives the page.
    await leave()
    await render(<ToastPortal />)
    late.give({})
    await charged()
  })

  test('that was declined is not said to be charged', async () => {
    // The request succeeds but the order in it has failed, so the status counts and not the mere
    // arrival of an answer.
    answers[TOP_UP] = { order_no: 'A', product_key: 'p1', billing_status: 'payment_failed' }
    await openAtRest()
    await buy.click()
    await said('Payment did not complete. You can retry or cancel this order.')
    await gone('Credit top-up completed')
  })
})

test('an order that was paid in the browser shows as paid when the operator comes back', async () => {
  answers[`GET ${ORDERS}`] = [{ ...order('A', 'pending_payment'), status: 'pending_payment' }]
  await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  await said('Awaiting payment')
  // The payment happens outside the app, so nothing tells the page. It has to read the list again
  // when the window gets the focus.
  answers[`GET ${ORDERS}`] = [{ ...order('A', 'fulfilled'), status: 'fulfilled' }]
  reloadSettings.mockClear()
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByRole('cell', { name: 'Completed' })).toBeVisible()
  // The first look at the balance may have come before the credits.
  await expect.poll(() => reloadSettings.mock.calls.length).toBe(2)
})

test('a second Enter leaves the code to pay with on the screen', async () => {
  answers[TOP_UP] = order('A', 'pending_payment', { payment_method: 'wxpay', wx_pay_qr: 'weixin://pay/A' })
  answers[`POST ${ORDERS}/A/sync`] = answers[TOP_UP]
  await open()
  await buy.click()
  await agreement.click()
  // The key press needs the focus on the button. After the first Enter it is left wherever the
  // page puts it, and the second Enter goes there.
  confirm.element().focus()
  await userEvent.keyboard('{Enter}')
  const code = page.getByAltText('WeChat payment QR code')
  await expect.element(code).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await expect.element(code).toBeVisible()
})

test('a payment that failed and went through in the browser after all is seen without a press', async () => {
  const listed = (status: string) => [{ ...order('A', status), status }]
  answers[TOP_UP] = order('A', 'pending_payment')
  answers[`POST ${ORDERS}/A/sync`] = order('A', 'payment_failed')
  await open()
  // Changed after opening and before the purchase, so the list and the status request agree that
  // the payment failed.
  answers[`GET ${ORDERS}`] = listed('payment_failed')
  await buy.click()
  await agreement.click()
  await confirm.click()
  await said('Payment did not complete. You can retry or cancel this order.')
  // From here on nothing is pressed, so the page must go on asking by itself even after a failure.
  answers[`POST ${ORDERS}/A/sync`] = order('A', 'fulfilled')
  answers[`GET ${ORDERS}`] = listed('fulfilled')
  await said('Order fulfilled; your entitlements are now active.')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a double click cancels one order, though the next one moves up under the pointer', async () => {
  const listed = (number: string, status: string) => ({ ...order(number, status), status })
  answers[`GET ${ORDERS}`] = [listed('A', 'pending_payment'), listed('B', 'pending_payment')]
  answers[`POST ${ORDERS}/A/cancel`] = () => {
    answers[`GET ${ORDERS}`] = [listed('A', 'closed'), listed('B', 'pending_payment')]
    return order('A', 'closed')
  }
  const { changes } = await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  // With this filter a cancelled order leaves the list, and the button of B moves to where that of
  // A was.
  await page.getByLabelText('Status').selectOptions('pending')
  const cancel = button('Cancel order')
  await cancel.first().click()
  await gone('Order: A')
  await expect.element(cancel).toBeEnabled()
  // Sent by hand with a detail of 2, which is how a browser marks the second click of a double
  // click. It hits the button of B once that is enabled, so being disabled cannot be what stops
  // it.
  cancel.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  await expect.element(cancel).toBeEnabled()
  expect(changes.map(([name]) => name)).toEqual([`POST ${ORDERS}/A/cancel`])
})

test('a late answer about one order does not show up under another', async () => {
  const first = later()
  answers[`GET ${ORDERS}`] = ['A', 'B'].map((number) => ({ order_no: number, display_name: `Package ${number}` }))
  // The answer for A is held back until the details of B are on the screen.
  answers[`GET ${ORDERS}/A`] = () => first.answer
  answers[`GET ${ORDERS}/B`] = { display_name: 'Package B' }
  await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  await page.getByText('Package A').click()
  await button('Back to orders').click()
  await page.getByText('Package B').click()
  await said('Order details')
  first.give({ display_name: 'Package A' })
  // Gives the late answer a frame in which it could wrongly replace B.
  await new Promise((resolve) => requestAnimationFrame(resolve))
  await said('Package B')
  await gone('Package A')
})

// The last one: the region is looked up once for a page, and stays.
test('the method that is listed, shown and ordered is one, also when the region becomes known late', async () => {
  // The two methods differ in currency here, so a mismatch between method and price would show.
  account.payment_options = [
    { id: 'braintree', available: true, currency: 'USD' },
    { id: 'wxpay', available: true, currency: 'CNY' },
  ]
  answers[TOP_UP] = order('A', 'pending_payment', { payment_method: 'wxpay', wx_pay_qr: 'weixin://pay/A' })
  const { sent } = await open()
  await buy.click()
  await expect.element(page.getByRole('radio', { name: 'Secure web payment' })).toBeChecked()
  await agreement.click()
  // The region arrives after the agreement was ticked. The choice moves to WeChat, and the price
  // must follow: 990 minor units become 9.90.
  region.give(Response.json({ country: 'CN' }))
  await expect.element(page.getByRole('radio', { name: 'WeChat' })).toBeChecked()
  await said('CNY ¥9.90')
  await confirm.click()
  // The request must name the method now shown, not the one that was chosen when the dialog
  // opened.
  await expect.poll(() => sent(TOP_UP)).toEqual([expect.objectContaining({ payment_method: 'wxpay' })])
})
