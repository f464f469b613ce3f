import type { KeepAwake } from '../../contract/webui'
import type { DesktopRuntime } from '../desktop-runtime/port'

interface Dependencies extends Pick<DesktopRuntime, 'keepDisplayAwake'> {
  log: (message: string) => void
}

/** Keeps the display on while a recording holds the arms. */
export function createRecordingKeepAwake({ keepDisplayAwake, log }: Dependencies) {
  // One hold, not a count: a page that crashed while recording never takes its own back.
  let hold: { id: number; stop(): void } | null = null

  function release(outcome: string) {
    if (!hold) return
    hold.stop()
    log(`recording keep-awake ${outcome} id=${hold.id}`)
    hold = null
  }

  return {
    setRecordingKeepAwake(enabled: boolean): KeepAwake {
      if (!enabled) {
        release('stopped')
      } else if (!hold) {
        hold = keepDisplayAwake()
        log(`recording keep-awake started id=${hold.id}`)
      }
      return { active: hold !== null, id: hold?.id ?? null }
    },
    releaseRecordingKeepAwake: () => release('released on shutdown'),
  }
}
