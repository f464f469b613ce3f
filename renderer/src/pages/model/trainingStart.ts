import { useSyncExternalStore } from 'react'
import { delay } from '../../shared/api/delay'
import { createListeners } from '../../shared/api/listeners'

/** Kept beyond the page as well: what is found here when it loads was sent by the page before. */
const UNDER_WAY_KEY = 'vantorel.training.start'
/** A training shows by then, also when nobody could say that it has begun. The cloud takes its time. */
export const SHOW_LIMIT_MS = { local: 3000, cloud: 30_000 }

// It outlives the screen: who leaves and comes back must not pay for a second training.
let isUnderWay = false
const changes = createListeners<[]>()

function setUnderWay(next: boolean) {
  isUnderWay = next
  if (next) localStorage.setItem(UNDER_WAY_KEY, 'sent')
  else localStorage.removeItem(UNDER_WAY_KEY)
  changes.notify()
}

/** Whether a start was sent of which nobody knows yet what became of it. */
export const useStartUnderWay = () => useSyncExternalStore(changes.subscribe, () => isUnderWay)

export async function whileStarting<Started>(start: () => Promise<Started>): Promise<Started> {
  setUnderWay(true)
  try {
    return await start()
  } finally {
    setUnderWay(false)
  }
}

if (localStorage.getItem(UNDER_WAY_KEY)) void whileStarting(() => delay(SHOW_LIMIT_MS.cloud))
