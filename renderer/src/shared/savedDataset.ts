import { delay } from './api/delay'
import { datasetDisplayName, datasetEpisodeCount } from './dataset'
import { type Translator, t } from './i18n'
import { pushToast } from './kit/toast'
import type { JsonObject } from './records/record'

/** The arms may rest, or be lost, before everything is written. */
export const LOOK_MS = 1500
/** What was saved is listed by then, also a long recording on a slow disk. */
export const SAVING_LIMIT_MS = 30_000

export const savedText = (dataset: JsonObject, t: Translator) =>
  t('collection.saved.some', {
    name: datasetDisplayName(dataset),
    count: datasetEpisodeCount(dataset) ?? t('common.unknown'),
  })

/** For whoever has left the screen that would say it. `look` gives null as long as the outcome is open. */
export async function tellSavedElsewhere(look: () => Promise<JsonObject | 'none' | null>): Promise<void> {
  for (const start = performance.now(); performance.now() - start < SAVING_LIMIT_MS; await delay(LOOK_MS)) {
    const saved = await look().catch(() => null)
    if (saved === 'none') return void pushToast(t('collection.saved.none'), 'info')
    if (saved) return void pushToast(savedText(saved, t))
  }
}
