/*
 * Reads whether this computer is ready for GR00T, starts the preparation and follows it to its
 * end. Every reading and the start itself go through useObservedWork, and their results land in
 * one state record; the action passed in carries the busy flag and the messages. owesOutcome links
 * a start made here to the later reading that reveals its failure.
 */
import { useState } from 'react'
import { api, describeApiError, describeTaskErrorNotice } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { pushErrorToast, pushToast } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { gr00tPrepareStatus } from './gr00tReadiness'
import { useObservedWork } from './useObservedWork'

interface Gr00tState {
  readiness: JsonObject | null
  readinessError: string
  preparation: JsonObject | null
  session: JsonObject | null
}

/**
 * A null record means not read, or read without success.
 */
const UNKNOWN: Gr00tState = { readiness: null, readinessError: '', preparation: null, session: null }

const isPreparing = (preparation: JsonObject | null) => gr00tPrepareStatus(preparation).toLowerCase() === 'preparing'

/** Whether this computer can train GR00T, and the work that makes it so. */
export function useGr00tPreparation(action: AsyncAction) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const [connecting, setConnecting] = useState(false)
  const [state, setState] = useState(UNKNOWN)
  /** A preparation that was started here owes the operator its outcome. */
  const [owesOutcome, setOwesOutcome] = useState(false)

  // The id is set only while the window is open and the last known status is preparing, so a
  // reading with any other status also ends the watching.
  const work = useObservedWork({
    watchedId: isOpen && isPreparing(state.preparation) ? 'gr00t-prepare' : '',
    // With Promise.all one failed reading rejects the pair, so onSeen gets both or nothing.
    read: () => Promise.all([api.checkGr00tReadiness(), api.getGr00tPrepareStatus()]),
    onSeen([readiness, preparation]) {
      // The session is not part of this reading and has to be carried over from the known state.
      setState((known) => ({
        ...known,
        readiness: asRecord(readiness),
        readinessError: '',
        preparation: asRecord(preparation),
      }))
      // Only a preparation started here is reported; one that was merely found at work ends
      // without a toast.
      if (owesOutcome) reportOutcome(asRecord(preparation))
    },
  })

  function reportOutcome(preparation: JsonObject) {
    // The debt lasts while the work goes on and is settled by the first other status, so a failure
    // is told once.
    setOwesOutcome(isPreparing(preparation))
    if (gr00tPrepareStatus(preparation).toLowerCase() !== 'failed') return
    const notice = describeTaskErrorNotice(preparation, str(preparation.message, t('status.downloadFailed')))
    if (notice) pushErrorToast(notice, { key: 'model:gr00t-preparation' })
  }

  async function refresh() {
    // Three cases: null when no answers were taken over, an empty string when they came without
    // error, otherwise the first error. The cast stops TypeScript from narrowing the variable to
    // null, as it is assigned inside the callback.
    let failure = null as string | null
    await action.run(async () => {
      // allSettled lets each of the three fail alone, so a failed session does not hide the
      // readiness.
      const outcome = await work.request(() =>
        Promise.allSettled([api.checkGr00tReadiness(), api.getGr00tPrepareStatus(), api.getHuggingFaceSession()]),
      )
      if (!outcome?.ok) return
      const [readiness, preparation, session] = outcome.value
      const read = (result: PromiseSettledResult<unknown>) =>
        result.status === 'fulfilled' ? asRecord(result.value) : null
      // The session is left out on purpose: its failure only leaves session null and shows no
      // error.
      const errors = [readiness, preparation].flatMap((result) =>
        result.status === 'rejected' ? [describeApiError(result.reason)] : [],
      )
      failure = errors[0] ?? ''
      // Replaces the whole state, so a reading that failed clears what was known before.
      setState({
        readiness: read(readiness),
        readinessError: readiness.status === 'rejected' ? describeApiError(readiness.reason) : '',
        preparation: read(preparation),
        session: read(session),
      })
    })
    // Neither, when something newer has overtaken the answers.
    if (failure) action.setError(failure)
    else if (failure !== null) action.setMessage(t('model.gr00t.refreshed'))
  }

  async function prepare() {
    if (action.busy) return
    const done = await action.run(async () => {
      const outcome = await work.request(() =>
        writeOrFind(api.prepareGr00t, async () => {
          // Offers a preparation already at work as the result of the start; undefined stands for
          // any other status.
          const seen = asRecord(await api.getGr00tPrepareStatus())
          return isPreparing(seen) ? seen : undefined
        }),
      )
      if (!outcome) return
      // Thrown so that the failure reaches action.run and the started message is not given.
      if (!outcome.ok) throw new Error(outcome.message)
      const preparation = asRecord(outcome.value)
      setState((known) => ({ ...known, preparation }))
      // The answer may already say failed, which is then told at once; if it says preparing, the
      // outcome is owed.
      reportOutcome(preparation)
    }, t('model.gr00t.prepareStarted'))
    if (done) await refresh()
  }

  return {
    ...state,
    isOpen,
    connecting,
    observationError: work.error,
    detail: str(firstPresent(state.preparation ?? {}, 'message', 'detail'), ''),
    open() {
      setOpen(true)
      void refresh()
    },
    // The state itself is kept, so on reopening the last known values show until the refresh has
    // answered.
    close() {
      work.invalidate()
      action.setError('')
      action.setMessage('')
      setOpen(false)
    },
    refresh,
    prepare,
    connect: () => setConnecting(true),
    cancelConnection: () => setConnecting(false),
    // A refresh is needed here because the watching does not read the session.
    connected() {
      setConnecting(false)
      pushToast(t('settings.hf.connected'))
      void refresh()
    },
  }
}

export type Gr00tPreparation = ReturnType<typeof useGr00tPreparation>
