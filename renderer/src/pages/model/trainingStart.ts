import { useSyncExternalStore } from 'react'
import { createListeners } from '../../shared/api/listeners'

// It outlives the screen: who leaves and comes back must not pay for a second training.
let isUnderWay = false
const changes = createListeners<[]>()

function setUnderWay(next: boolean) {
  isUnderWay = next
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
