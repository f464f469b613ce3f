import { answerPage } from '../http/answers'
import { SERVICE_STYLE } from './service-style'

/** The payment service's page. The order changes only by what is pressed here. */
export const checkoutPage = answerPage(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Payment (simulated)</title>
<style>${SERVICE_STYLE}</style>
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
