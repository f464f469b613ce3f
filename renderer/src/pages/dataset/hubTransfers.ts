import { useSyncExternalStore } from 'react'
import {
  api,
  describeApiErrorNotice,
  describeTaskErrorNotice,
  type JsonObject,
  readScreenAgain,
} from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { createListeners } from '../../shared/api/listeners'
import { readJob } from '../../shared/api/readJob'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { t } from '../../shared/i18n'
import { dismissToast, pushErrorToast, pushToast } from '../../shared/kit/toast'
import { asRecord } from '../../shared/records/record'
import { hfJobId, hfJobMessage, hfJobStatus } from './dataViewModel'
import { type HuggingFaceMode, transferIsActive } from './huggingFaceTransfer'

const OBSERVE_MS = 1500
/** The backend lists no imports, so that a page that is loaded anew must know them itself. */
const IMPORTS_KEY = 'vantorel.robotics.hub.imports'

const KINDS = {
  upload: {
    read: api.getHuggingFaceUploadJob,
    cancel: api.cancelHuggingFaceUploadJob,
    done: 'data.alert.hfUploaded',
    failed: 'data.hf.uploadFailed',
  },
  import: {
    read: api.getHuggingFaceDownloadJob,
    cancel: api.cancelHuggingFaceDownloadJob,
    done: 'data.alert.hfImported',
    failed: 'status.downloadFailed',
  },
} as const

export interface HubTransfer {
  mode: HuggingFaceMode
  job: JsonObject
}

/** Told of each look while the datasets screen is open. True when the screen itself shows how the transfer has ended. */
type HubScreen = (transfer: HubTransfer) => boolean

// The backend goes on with them while the operator is on other screens, so they are followed outside of every screen.
let transfers: ReadonlyMap<string, HubTransfer> = new Map()
let screen: HubScreen | null = null
const changes = createListeners<[]>()

function publish(next: ReadonlyMap<string, HubTransfer>) {
  transfers = next
  const imports = [...next.values()].filter(({ mode, job }) => mode === 'import' && transferIsActive(job))
  sessionStorage.setItem(IMPORTS_KEY, JSON.stringify(imports.map(({ job }) => job)))
  changes.notify()
}

export const hubTransfers = () => transfers

export const useHubTransfers = () => useSyncExternalStore(changes.subscribe, hubTransfers)

/** Takes what a command has answered, or what a list says, and follows the transfer to its end. */
export function keepHubTransfer(mode: HuggingFaceMode, job: JsonObject): void {
  const id = hfJobId(job)
  const isFollowed = transferIsActive(transfers.get(id)?.job ?? null)
  learn({ mode, job })
  if (!isFollowed && transferIsActive(job)) void follow(id)
}

export async function cancelHubTransfer(id: string): Promise<void> {
  const transfer = transfers.get(id)
  if (!transfer) return
  const { read, cancel } = KINDS[transfer.mode]
  const answer = await writeOrFind(
    async () => asRecord(await cancel(id)),
    async () => {
      const job = await readJob(read, id)
      return transferIsActive(job) && hfJobStatus(job) !== 'cancelling' ? undefined : job
    },
  )
  learn({ ...transfer, job: { ...transfer.job, ...answer } })
}

/** Returns the function with which the screen goes. */
export function attachHubScreen(next: HubScreen): () => void {
  screen = next
  return () => {
    if (screen === next) screen = null
  }
}

/** Follows none of them any more. */
export const abandonHubTransfers = () => publish(new Map())

async function follow(id: string) {
  for (;;) {
    await delay(OBSERVE_MS)
    const known = transfers.get(id)
    if (!known || !transferIsActive(known.job)) return
    const isOvertaken = () => transfers.get(id) !== known
    try {
      const job = { ...known.job, ...(await readJob(KINDS[known.mode].read, id)) }
      if (!isOvertaken()) learn({ mode: known.mode, job })
    } catch (error) {
      // It goes on at the backend, and so does the look at it.
      if (!isOvertaken() && screen) pushErrorToast(describeApiErrorNotice(error), { key: wordKey(known.job) })
    }
  }
}

/** Each transfer has a word of its own, so that the end of one never hides that of another. */
const wordKey = (job: JsonObject) => `data:hub:${hfJobId(job)}`

function learn(transfer: HubTransfer) {
  const { mode, job } = transfer
  const known = transfers.get(hfJobId(job))
  // One that has ended does not go on: an answer that comes later says how it was.
  if (known && !transferIsActive(known.job)) return
  publish(new Map(transfers).set(hfJobId(job), transfer))
  const key = wordKey(job)
  dismissToast(key) // It may say that the transfer could not be looked at.
  if (screen?.(transfer)) return
  const { done, failed } = KINDS[mode]
  if (hfJobStatus(job) === 'ready') {
    pushToast(t(done), 'success', { key })
    readScreenAgain() // Other screens list datasets too.
  }
  if (hfJobStatus(job) !== 'failed') return
  pushErrorToast(describeTaskErrorNotice(job.error, hfJobMessage(job, t(failed))) ?? t(failed), { key })
}

// Those that the page was following when it was loaded anew.
for (const job of JSON.parse(sessionStorage.getItem(IMPORTS_KEY) ?? '[]')) keepHubTransfer('import', job)
