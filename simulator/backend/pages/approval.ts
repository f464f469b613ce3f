import { answerPage } from '../answers'

/** The account service's page on which the operator lets the desktop application sign in. */
export const approvalPage = answerPage(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>User Center (simulated)</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #eef2f6; color: #16202a;
    font: 16px/1.5 system-ui, sans-serif; }
  main { width: min(26rem, calc(100vw - 2rem)); box-sizing: border-box; padding: 2rem; background: #fff;
    border-radius: 16px; box-shadow: 0 12px 40px #16202a1f; text-align: center; }
  small { display: inline-block; padding: .2rem .8rem; border-radius: 1rem; background: #fff1d6; color: #7a4b00; }
  h1 { margin: 1rem 0 .25rem; font-size: 1.35rem; }
  p { margin: 0; color: #51606e; }
  output { display: block; margin: 1.25rem 0; font: 600 1.9rem ui-monospace, monospace; letter-spacing: .12em; }
  div { display: grid; grid-template-columns: 1fr 1fr; gap: .75rem; }
  button { padding: .75rem; border: 1px solid #c3cdd6; border-radius: 10px; background: #fff; font: inherit;
    font-weight: 600; cursor: pointer; }
  button[value=approve] { border-color: #1667c7; background: #1667c7; color: #fff; }
  button:focus-visible { outline: 3px solid #8dbdf5; outline-offset: 2px; }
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
