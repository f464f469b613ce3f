import { answerPage } from '../http/answers'
import { SERVICE_STYLE } from './service-style'

/** The account service's page on which the operator lets the desktop application sign in. */
export const approvalPage = answerPage(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>User Center (simulated)</title>
<style>${SERVICE_STYLE}  output { font-family: ui-monospace, monospace; letter-spacing: .12em; }
</style>
<main>
  <small>Simulated User Center</small>
  <h1>Sign in on the desktop?</h1>
  <p id="text" role="status">Compare this code with the one in the application.</p>
  <output></output>
  <div><button value="deny">Deny</button><button value="approve">Approve</button></div>
</main>
<script>
  const code = new URLSearchParams(location.search).get('code') ?? ''
  const text = document.querySelector('#text')
  document.querySelector('output').textContent = code
  for (const button of document.querySelectorAll('button')) {
    button.onclick = async () => {
      const reply = await fetch('device/' + encodeURIComponent(code) + '/' + button.value, { method: 'POST' })
        .then((response) => response.json())
        .catch(() => ({ msg: 'The simulated backend is not running.' }))
      if (reply.code !== 200) {
        text.textContent = reply.msg
        return
      }
      const approved = button.value === 'approve'
      document.querySelector('h1').textContent = approved ? 'You are signed in' : 'Access was denied'
      text.textContent = approved ? 'Go back to the application.' : 'You can close this page.'
      for (const element of document.querySelectorAll('output, div')) element.remove()
    }
  }
</script>
`)
