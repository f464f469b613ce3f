/**
 * Runs in a world of its own beside the page's: it alone can speak to the shell. It passes the bridge's texts on,
 * and keeps the page in its window.
 */
function joinPageAndShell({ address, channel, binding, icon, macos, linux }) {
  if (window !== window.top) return
  const toShell = globalThis[binding]
  const send = (message) => toShell(JSON.stringify(message))
  const ownDocument = location.href.split('#')[0] === address

  if (ownDocument) {
    addEventListener(`${channel}-to-shell`, ({ detail }) => toShell(detail))
    globalThis.deliverToPage = (detail) => dispatchEvent(new CustomEvent(`${channel}-to-page`, { detail }))
  }

  // Lets the shell decide about every close.
  addEventListener('beforeunload', (event) => event.preventDefault())

  // A link into another window first becomes one into this window, which the next listener refuses: no window flashes up,
  // and the page's own click handlers keep the last word.
  let outwardLink = null
  const followLink = (event) => {
    const link = event.composedPath().find((element) => element instanceof HTMLAnchorElement && element.href)
    if (!link) return
    if (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey) {
      event.preventDefault()
      send({ kind: 'open', url: link.href })
    } else if ((link.target && link.target !== '_self') || link.protocol === 'mailto:') {
      const { target } = link
      outwardLink = link.href
      link.target = '_self'
      setTimeout(() => {
        outwardLink = null
        link.target = target
      })
    }
  }
  addEventListener('click', followLink, true)
  addEventListener('auxclick', followLink, true)
  navigation.addEventListener('navigate', (event) => {
    if (event.downloadRequest !== null) return
    if (outwardLink) send({ kind: 'open', url: outwardLink })
    if (outwardLink || !(event.destination.sameDocument || event.navigationType === 'reload')) event.preventDefault()
  })

  // The browser's own keys would open its windows, tools and pages. Those for editing, reloading and closing stay.
  const kept = macos ? 'acvxzrwqhm' : 'acvxzyrw'
  addEventListener(
    'keydown',
    (event) => {
      const command = (macos ? event.metaKey : event.ctrlKey) && !event.altKey
      const letter = event.key.length === 1 && /[a-z]/i.test(event.key) ? event.key.toLowerCase() : ''
      // Element picker, browsing data, task manager.
      const tools =
        event.shiftKey && (event.key === 'Escape' || (command && (letter === 'c' || event.key === 'Delete')))
      // With Option a letter writes another sign, so that only its place on the keyboard tells it.
      const macTools = macos && event.metaKey && event.altKey && event.code.startsWith('Key')
      const functionKey = /^F\d+$/.test(event.key) && event.key !== 'F5' && event.key !== 'F11'
      if (functionKey || tools || macTools || (command && letter && !kept.includes(letter))) event.preventDefault()
      // The switch that hides the addresses of links takes this key from the browser.
      if (linux && event.key === 'F11' && !event.repeat) send({ kind: 'full-screen' })
    },
    true,
  )
  addEventListener('contextmenu', (event) => event.preventDefault(), true)

  // The window shows the icon of its page.
  addEventListener('DOMContentLoaded', () => {
    if (document.querySelector('link[rel~="icon"]')) return
    document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: icon }))
  })

  let resized
  addEventListener('resize', () => {
    clearTimeout(resized)
    resized = setTimeout(() => {
      send({ kind: 'resized', width: outerWidth, height: outerHeight, room: [screen.availWidth, screen.availHeight] })
    }, 150)
  })

  // One change after the other, so that a quick "on, off" does not end with the display held.
  let lock = Promise.resolve(null)
  globalThis.keepDisplayAwake = (wanted) => {
    lock = lock.then(async (held) => {
      await held?.release()
      return wanted ? navigator.wakeLock.request('screen').catch(() => null) : null
    })
  }
}

// The shell puts them in front of this text.
joinPageAndShell(settings)
