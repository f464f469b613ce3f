import { answerPage } from '../answers'

/** The payment service's page. The order changes only by what is pressed here. */
export const checkoutPage = answerPage(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Payment (simulated)</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #eef2f6; color: #16202a;
    font: 16px/1.5 system-ui, sans-serif; }
  main { width: min(26rem, calc(100vw - 2rem)); box-sizing: border-box; padding: 2rem; background: #fff;
    border-radius: 16px; box-shadow: 0 12px 40px #16202a1f; text-align: center; }
  small { display: inline-block; padding: .2rem .8rem; border-radius: 1rem; background: #fff1d6; color: #7a4b00; }
  h1 { margin: 1rem 0 .25rem; font-size: 1.35rem; }
  p { margin: 0; color: #51606e; }
  output { display: block; margin: 1.25rem 0; font-size: 1.9rem; font-weight: 600; }
  div { display: grid; grid-template-columns: 1fr 1fr; gap: .75rem; }
  button { padding: .75rem; border: 1px solid #c3cdd6; border-radius: 10px; background: #fff; font: inherit;
    font-weight: 600; cursor: pointer; }
  button[value=pay] { border-color: #1667c7; background: #1667c7; color: #fff; }
  button:disabled { opacity: .5; }
  button:focus-visible { outline: 3px solid #8dbdf5; outline-offset: 2px; }
</style>
<main>
  <small>Simulated payment: no money is charged</small>
  <h1>Payment</h1>
  <p role="status">One moment…</p>
  <output></output>
  <div hidden><button value="decline">Decline</button><button value="pay">Pay (simulated)</button></div>
</main>
<script>
  const title = document.querySelector('h1')
  const text = document.querySelector('p')
  const amount = document.querySelector('output')
  const choice = document.querySelector('div')
  const ask = (part, options) => fetch(location.pathname + part, options)
    .then((response) => response.json())
    .catch(() => ({ msg: 'The simulated backend is not running.' }))
  const end = (heading, message) => {
    title.textContent = heading
    text.textContent = message
    choice.remove()
  }
  ask('/order').then(({ result, msg }) => {
    if (!result) return end('Nothing to pay here', msg)
    title.textContent = result.name
    text.textContent = 'Order ' + result.order_no
    amount.textContent = result.amount
    choice.hidden = false
  })
  for (const button of document.querySelectorAll('button')) {
    button.onclick = async () => {
      for (const other of document.querySelectorAll('button')) other.disabled = true
      const { code, msg } = await ask('/' + button.value, { method: 'POST' })
      if (code !== 200) end('Nothing was paid', msg)
      else if (button.value === 'pay') end('Paid (simulated)', 'Go back to the application.')
      else end('Payment declined', 'Go back to the application to try again.')
    }
  }
</script>
`)
