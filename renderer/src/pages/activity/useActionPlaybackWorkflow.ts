/*
 * Collects how one action is to be played and passes it to the arm as a single start. The action
 * id doubles as the open flag: a request sets it, closing or a valid start empties it. The
 * duration matters in timed mode alone.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import type { ActionPlayback } from '../../shared/api/actions'
import { useT } from '../../shared/i18n'
import { parsePlaybackDurationLimitS } from './playbackDuration'
import type { useActionWork } from './useActionWork'

export type ActionPlaybackWorkflow = ReturnType<typeof useActionPlaybackWorkflow>

/** Asks how an action is to be played, and starts it. */
export function useActionPlaybackWorkflow(arm: ReturnType<typeof useActionWork>) {
  const t = useT()
  const [actionId, setActionId] = useState('')
  const [mode, setMode] = useState<ActionPlayback['mode']>('once')
  const [duration, setDuration] = useState('')
  const [error, setError] = useState('')

  async function start() {
    let playback: ActionPlayback = { mode }
    if (mode === 'timed') {
      // Typed "0.5" is sent as 1 second; "7201" ends here with an error and the dialog stays open.
      const limit = parsePlaybackDurationLimitS(duration)
      if (limit.errorKey) {
        setError(t(limit.errorKey))
        return
      }
      playback = { mode, duration_limit_s: limit.seconds }
    }
    // This closes the dialog before the request, while the lines below still read the id from
    // their own render.
    setActionId('')
    await arm.start('playback', { actionId }, () => api.startActionPlayback(actionId, playback))
  }

  return {
    open: actionId !== '',
    mode,
    duration,
    error,
    request(id: string) {
      setActionId(id)
      setDuration('30')
      setError('')
    },
    close: () => setActionId(''),
    chooseMode: setMode,
    changeDuration(text: string) {
      setDuration(text)
      setError('')
    },
    start,
  }
}
