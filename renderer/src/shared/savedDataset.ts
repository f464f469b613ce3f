import { useEffect, useState } from 'react'
import { readScreenAgain } from './api'
import { delay } from './api/delay'
import { datasetDisplayName, datasetEpisodeCount } from './dataset'
import { useSilentObservation } from './hooks/useSilentObservation'
import { type Translator, t } from './i18n'
import { pushToast } from './kit/toast'
import type { JsonObject } from './records/record'

/** Names that the operator has given to new datasets: the backend itself names what an evaluation has saved. */
export const givenNames = new Set<unknown>()

/** The arms may rest, or be lost, before everything is written. */
const LOOK_MS = 1500
/** What was saved is listed by then, also a long recording on a slow disk. */
const SAVING_LIMIT_MS = 30_000

export const savedText = (dataset: JsonObject, t: Translator) =>
  t('collection.saved.some', {
    name: datasetDisplayName(dataset),
    count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
  })

/**
 * Looks again and again for what the backend is about to list; the empty text awaits nothing. False once it would have
 * been there.
 */
export function useLateListing(awaited: string, look: () => unknown): boolean {
  const [missed, setMissed] = useState('')
  const isExpected = awaited !== '' && awaited !== missed
  useSilentObservation(isExpected, LOOK_MS, look)
  useEffect(() => {
    if (!awaited) return
    const limit = setTimeout(() => setMissed(awaited), SAVING_LIMIT_MS)
    return () => clearTimeout(limit)
  }, [awaited])
  return isExpected
}

let looks = new AbortController()

/** For a page that is taken down as a whole, as tests do. */
export function abandonSavedLooks(): void {
  looks.abort()
  looks = new AbortController()
}

/** For whoever has left the screen that would say it. `look` gives null as long as the outcome is open. */
export async function tellSavedElsewhere(look: () => Promise<JsonObject | 'none' | null>): Promise<void> {
  const { signal } = looks
  for (const start = performance.now(); performance.now() - start < SAVING_LIMIT_MS; await delay(LOOK_MS)) {
    const saved = signal.aborted ? null : await look().catch(() => null)
    if (signal.aborted) return
    if (saved === 'none') return void pushToast(t('collection.saved.none'), 'info')
    if (!saved) continue
    pushToast(savedText(saved, t))
    // The screen may have read its list before this one was in it.
    return readScreenAgain()
  }
}
