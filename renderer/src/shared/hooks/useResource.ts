import { type DependencyList, type Dispatch, type SetStateAction, useEffect, useState } from 'react'
import { ApiError, describeApiError, subscribeWritesInDoubt } from '../api'

export type ResourceStatus = 'idle' | 'loading' | 'ready' | 'error'

/** What became of one read. A failed one carries the error as the loader raised it. */
export type ResourceReloadResult<Value> = { ok: true; data: Value } | { ok: false; error: unknown }

/** While a resource loads or after it failed, `data` is still the last value read, perhaps for earlier inputs. */
type LoadedState<Value> =
  { status: 'ready'; data: Value } | { status: Exclude<ResourceStatus, 'ready'>; data: Value | null }

export type Resource<Value> = LoadedState<Value> & {
  /** Why the last read failed, for the operator; else empty. */
  error: string
  /**
   * Reads again; never rejects, and keeps its identity. A silent reload leaves the screen as it is until it is done.
   */
  reload: (options?: { silent?: boolean }) => Promise<ResourceReloadResult<Value>>
}

/** What could not be read is missing or old on the screen. */
const RETRY_MS = 3000

interface ResourceOptions {
  /** False where the reading itself is work, such as taking pictures with all cameras. */
  rereads?: boolean
}

/**
 * Loads a value of the backend, and loads it afresh whenever one of the inputs changes. By itself it reads again after a
 * silent read that failed, and after a write that failed and may have been carried out all the same.
 */
export function useResource<Value>(
  loader: () => Promise<Value>,
  deps: DependencyList,
  { rereads = true }: ResourceOptions = {},
): Resource<Value> {
  const [knownInputs, setKnownInputs] = useState(deps)
  const inputs = areSame(knownInputs, deps) ? knownInputs : deps
  if (inputs !== knownInputs) setKnownInputs(inputs)
  const [shown, show] = useState<Shown<Value>>({ inputs, state: { status: 'idle', data: null }, failure: null })
  const [version, raiseVersion] = useState(0)
  const [loads] = useState(() => createLoads(raiseVersion, show, rereads))

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new loader alone is no reason to load.
  useEffect(() => loads.begin(loader, inputs, version), [loads, inputs, version])

  const { reload } = loads
  useEffect(
    () => (rereads ? subscribeWritesInDoubt(() => void reload({ silent: true })) : undefined),
    [reload, rereads],
  )
  // In the rendering that brings new inputs, the state is still that of the old ones.
  if (shown.inputs !== inputs) return { status: 'loading', data: shown.state.data, error: '', reload }
  // Put into words here, so that it follows a change of the language.
  return { ...shown.state, error: shown.failure ? describeApiError(shown.failure.error) : '', reload }
}

interface Shown<Value> {
  inputs: DependencyList
  state: LoadedState<Value>
  failure: { error: unknown } | null
}

interface Request<Value> {
  silent: boolean
  /** Nobody asked for it: a failure that is on the screen stays there until the reading succeeds. */
  unasked?: boolean
  waiters: ((result: ResourceReloadResult<Value>) => void)[]
}

/** Decides which of several overlapping loads runs, which may reach the screen, and who is told of it. */
function createLoads<Value>(
  raiseVersion: (version: number) => void,
  show: Dispatch<SetStateAction<Shown<Value>>>,
  rereads: boolean,
) {
  let attached = false
  let latestVersion = 0
  let running: { inputs: DependencyList; version: number } | null = null
  let scheduled: Request<Value> | null = null
  let queued: Request<Value> | null = null
  let hasData = false
  let settledInputs: DependencyList | null = null

  function reload({ silent = false } = {}) {
    return new Promise<ResourceReloadResult<Value>>((resolve) => {
      if (running || scheduled) {
        queued = { silent: silent && (queued?.silent ?? true), waiters: [...(queued?.waiters ?? []), resolve] }
        // Whoever presses "Refresh" sees that it was heard, also while it is being read unasked.
        if (!silent)
          show(({ inputs, state: { data } }) => ({ inputs, state: { status: 'loading', data }, failure: null }))
      } else {
        schedule({ silent, waiters: [resolve] })
      }
      if (!attached) releaseWaitersIfGone()
    })
  }

  function schedule(request: Request<Value>) {
    scheduled = request
    latestVersion++
    raiseVersion(latestVersion)
  }

  function begin(loader: () => Promise<Value>, inputs: DependencyList, version: number) {
    attached = true
    // React may take an effect down and run it again at once; the request under way then simply goes on.
    if (running?.inputs !== inputs || running.version !== version) void load(loader, inputs, version)
    return () => {
      attached = false
      releaseWaitersIfGone()
    }
  }

  async function load(loader: () => Promise<Value>, inputs: DependencyList, version: number) {
    const request = version === latestVersion ? scheduled : null
    if (request) scheduled = null
    const silent = request?.silent && (hasData || request.unasked) && settledInputs === inputs
    const run = { inputs, version }
    running = run
    if (!silent) show(({ state: { data } }) => ({ inputs, state: { status: 'loading', data }, failure: null }))

    const result = await resultOf(loader)
    if (running === run && attached) {
      settledInputs = inputs
      if (result.ok) {
        hasData = true
        show({ inputs, state: { status: 'ready', data: result.data }, failure: null })
      } else {
        show(({ state }) => ({
          inputs,
          state: silent ? state : { status: 'error', data: state.data },
          failure: result,
        }))
      }
    }
    for (const tell of request?.waiters ?? []) tell(result)

    if (running !== run) return
    running = null
    if (rereads && !result.ok && !queued && (silent || !isRefusal(result.error))) {
      setTimeout(() => {
        const isCurrent = version === latestVersion && settledInputs === inputs && !running
        if (attached && isCurrent) schedule({ silent: true, unasked: true, waiters: [] })
      }, RETRY_MS)
    }
    if (!queued || !attached) return
    const next = queued
    queued = null
    schedule(next)
  }

  /** Nobody may wait for ever on a component that has gone. Whether it has, only the next turn shows. */
  function releaseWaitersIfGone() {
    setTimeout(() => {
      if (attached) return
      const waiters = [...(scheduled?.waiters ?? []), ...(queued?.waiters ?? [])]
      scheduled = null
      queued = null
      const error = new DOMException('The screen was closed before its data was read again.', 'AbortError')
      for (const tell of waiters) tell({ ok: false, error })
    })
  }

  return { reload, begin }
}

/** Who is not signed in, or cannot pay, would be told the same again and again. */
const isRefusal = (error: unknown) => error instanceof ApiError && (error.status === 401 || error.status === 402)

async function resultOf<Value>(loader: () => Promise<Value>): Promise<ResourceReloadResult<Value>> {
  try {
    return { ok: true, data: await loader() }
  } catch (error) {
    return { ok: false, error }
  }
}

function areSame(left: DependencyList, right: DependencyList) {
  return left.length === right.length && left.every((value, index) => Object.is(value, right[index]))
}
