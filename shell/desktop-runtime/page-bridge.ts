/*
 * Carries JSON messages between the page and the shell through a script world that the page's own
 * scripts do not share. A request comes in through the binding, goes through `receive` and
 * `answer` to the shell's handler, and returns through `deliver` as an event on the page. `world`
 * holds the script context of the current document: calls from other contexts are ignored, and
 * nothing is sent while it is null. An address has to be offered before its document loads,
 * because the scripts carry it within them.
 */
import { randomBytes } from 'node:crypto'
import { pathToFileURL } from 'node:url'
import type { WebuiNotices, WebuiRequests } from '../../contract/webui'
import { NOTICE_ARGUMENTS, REQUEST_ARGUMENTS, readBridgeValues, SUBSCRIPTIONS } from './bridge-members'
import type { Browser } from './browser-process'
import exposeWebui from './expose-webui.js?raw'
import joinPageAndShell from './join-page-and-shell.js?raw'
import type { WindowOptions } from './port'

/**
 * The script, the binding and the check of new contexts must all use this same name to meet in one
 * world.
 */
const WORLD = 'vantorel-shell'

/**
 * Requests and notices are texts of the page that are passed on unchanged; the other kinds come
 * from the listeners in the shell's world.
 */
type PageMessage =
  | { kind: 'request'; id: number; member: string; payload?: unknown }
  | { kind: 'notice'; member: string; payload?: unknown }
  | { kind: 'open'; url: string }
  | { kind: 'resized'; width: number; height: number; room: [number, number] }
  | { kind: 'full-screen' }

interface Dependencies extends Pick<Browser, 'page' | 'pageId'> {
  options: Pick<WindowOptions, 'bridgeValues' | 'icon' | 'onRequest' | 'onNotice' | 'openRequested'>
  resized(size: { width: number; height: number; room: [number, number] }): void
  /** The operator has pressed the key for it, or for the way back. */
  fullScreen(): void
  /** A document has begun, before any of its scripts. */
  documentStarted(): void
}

/**
 * Own keys only, so that an inherited name such as "toString" does not count as a member.
 */
const isRequest = (member: string): member is keyof WebuiRequests => Object.hasOwn(REQUEST_ARGUMENTS, member)
const isNotice = (member: string): member is keyof WebuiNotices => Object.hasOwn(NOTICE_ARGUMENTS, member)

/**
 * The function around the script keeps `settings` out of the globals of the world it runs in.
 */
const withSettings = (script: string, settings: unknown) =>
  `(() => { const settings = ${JSON.stringify(settings)}; ${script} })()`

/** Gives each document that the shell loads its `webui`, and answers what the page asks through it. */
export function createPageBridge({ page, pageId, options, resized, fullScreen, documentStarted }: Dependencies) {
  // Not to be guessed, so that a page's script cannot reach past `webui`.
  const channel = `webui-${randomBytes(12).toString('hex')}`
  // Cuts off "webui-", six characters, so both names share the same 24 random hex digits.
  const binding = `shell_${channel.slice(6)}`
  let world: number | null = null
  let address = ''
  let installed: Promise<{ identifier: string }[]> = Promise.resolve([])

  page.on('Runtime.executionContextCreated', ({ context }) => {
    // Frames within the page get a world of this name too; only that of the main frame counts.
    if (context.name !== WORLD || context.auxData.frameId !== pageId) return
    world = context.id
    documentStarted()
  })
  page.on('Runtime.executionContextsCleared', () => {
    world = null
  })
  page.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
    if (executionContextId === world) receive(JSON.parse(payload))
  })

  function receive(message: PageMessage) {
    if (message.kind === 'request') answer(message.id, message.member, message.payload)
    else if (message.kind === 'notice' && isNotice(message.member)) options.onNotice(message.member, message.payload)
    else if (message.kind === 'open') options.openRequested(message.url)
    else if (message.kind === 'resized') resized(message)
    else if (message.kind === 'full-screen') fullScreen()
  }

  async function answer(id: number, member: string, payload: unknown) {
    // If the page is reloaded while the handler runs, `world` has changed by the end and the
    // answer is dropped instead of reaching the new document.
    const asking = world
    try {
      if (!isRequest(member)) throw new Error(`The bridge has no member "${member}".`)
      const result = await options.onRequest(member, payload)
      if (world === asking) deliver({ id, result })
    } catch (reason) {
      const error = reason instanceof Error ? reason : new Error(String(reason))
      // Spreading an error copies extra fields such as `code`, but neither `name` nor `message`,
      // so these are added by hand.
      if (world === asking) deliver({ id, error: { ...error, name: error.name, message: error.message } })
    }
  }

  /** Runs in the shell's own world of the page, if wanted as though the operator had just touched it. */
  function evaluate(expression: string, { asOperator = false } = {}) {
    if (world !== null) page.tell('Runtime.evaluate', { contextId: world, expression, userGesture: asOperator })
  }

  function deliver(message: unknown) {
    // Stringified twice: first into the message text, then into a string literal that can stand in
    // the expression. The function is missing in documents at other addresses, hence the "?.".
    evaluate(`globalThis.deliverToPage?.(${JSON.stringify(JSON.stringify(message))})`)
  }

  function install({ runImmediately = false } = {}) {
    // Taken before `installed` is replaced, so that the new scripts are requested first and
    // exactly the previous ones are removed afterwards.
    const outdated = installed
    const icon = pathToFileURL(options.icon).href
    const { platform } = process
    const worldSettings = { address, channel, binding, icon, macos: platform === 'darwin', linux: platform === 'linux' }
    const bridgeSettings = {
      address,
      channel,
      values: readBridgeValues(options.bridgeValues, process.env, process.platform),
      requests: REQUEST_ARGUMENTS,
      notices: NOTICE_ARGUMENTS,
      subscriptions: SUBSCRIPTIONS,
    }
    installed = Promise.all(
      [
        { worldName: WORLD, source: withSettings(joinPageAndShell, worldSettings) },
        { source: withSettings(exposeWebui, bridgeSettings) },
      ].map((script) => page.send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately })),
    )
    return Promise.all([installed, outdated.then(remove)])
  }

  function remove(scripts: { identifier: string }[]) {
    return Promise.all(scripts.map((script) => page.send('Page.removeScriptToEvaluateOnNewDocument', script)))
  }

  // Only contexts with this name get the function; the page's scripts reach it through events
  // alone.
  page.tell('Runtime.addBinding', { name: binding, executionContextName: WORLD })

  return {
    /** The next document at this address gets the bridge, with fresh values; no other one does. One that is shown gets it now. */
    async offerTo(documentAddress: string, { isShown }: { isShown: boolean }) {
      address = documentAddress
      await install({ runImmediately: isShown })
    },
    async refreshValues() {
      // Without `runImmediately` the shown document keeps its old values until it is reloaded.
      await install()
    },
    push(subscription: string, value: unknown) {
      deliver({ subscription, value })
    },
    evaluate,
  }
}
