/** Runs in the page's own world before any of its scripts, and puts the frozen `webui` on the window. */
function exposeWebui({ address, channel, values, requests, notices, subscriptions }) {
  // The page may replace every built-in later; the bridge goes on with these.
  const { parse, stringify } = JSON
  const { assign, defineProperty, freeze } = Object
  const { CustomEvent: Message, Error: Failure, Promise: Answer, String: toText, URL: Address, reportError } = window
  const dispatch = window.dispatchEvent.bind(window)
  const ownDocument = window === window.top && window.location.href.split('#')[0] === address

  const send = (message) => {
    const detail = stringify(message)
    dispatch(new Message(`${channel}-to-shell`, { detail }))
  }

  window.open = (url = '') => {
    if (ownDocument) send({ kind: 'open', url: new Address(url, document.baseURI).href })
    return null
  }
  if (!ownDocument) return

  const text = (value) => toText(value ?? '')
  const argument = {
    none: () => undefined,
    text,
    boolean: (value) => !!value,
    analyticsEvent: (name, params) => ({
      name: text(name),
      params: typeof params === 'object' && params !== null ? params : {},
    }),
    analyticsUser: (userId) => ({ userId: userId === null ? null : text(userId) }),
    analyticsFingerprint: (fingerprint) => ({ fingerprint }),
  }
  const payloadOf = (rule, given) =>
    typeof rule === 'string' ? argument[rule](given[0], given[1]) : (given[0] ?? rule.missing)

  const webui = {
    ...values,
    apiUrl: (pathname) => new Address(pathname, values.backendBaseUrl).href,
  }

  const waiting = { __proto__: null }
  let lastId = 0
  for (const member in requests) {
    webui[member] = (...given) =>
      new Answer((resolve, reject) => {
        const payload = payloadOf(requests[member], given)
        lastId += 1
        waiting[lastId] = { resolve, reject }
        send({ kind: 'request', id: lastId, member, payload })
      })
  }

  for (const member in notices) {
    webui[member] = (...given) => send({ kind: 'notice', member, payload: payloadOf(notices[member], given) })
  }

  const callbacks = { __proto__: null }
  for (const member of subscriptions) {
    callbacks[member] = []
    webui[member] = (callback) => {
      if (typeof callback !== 'function') return () => {}
      const subscription = { callback }
      callbacks[member] = [...callbacks[member], subscription]
      return () => {
        callbacks[member] = callbacks[member].filter((other) => other !== subscription)
      }
    }
  }

  window.addEventListener(`${channel}-to-page`, ({ detail }) => {
    const message = parse(detail)
    if (message.subscription) {
      for (const { callback } of callbacks[message.subscription]) {
        try {
          if ('value' in message) callback(message.value)
          else callback()
        } catch (error) {
          reportError(error)
        }
      }
      return
    }
    const { resolve, reject } = waiting[message.id]
    delete waiting[message.id]
    if (message.error) reject(assign(new Failure(message.error.message), message.error))
    else resolve(message.result)
  })

  for (const notice of webui.startupNotices) freeze(notice)
  freeze(webui.startupNotices)
  freeze(webui.sentry)
  defineProperty(window, 'webui', { value: freeze(webui), enumerable: true })
  console.info(`webui backend=${values.backendBaseUrl} page=${values.frontendBaseUrl}`)
}

// The shell puts them in front of this text.
exposeWebui(settings)
