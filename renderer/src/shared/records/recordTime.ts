import { getLanguage, type Language } from '../i18n'
import { str } from './record'
import { timeFormat } from './timeFormat'

interface Options {
  /** For a record without a time. */
  fallback?: string
  language?: Language
  now?: Date
}

/**
 * When something happened: the time of day for today, worded by the caller, else the day and the time. A text that is
 * no time shows as it is.
 */
export function recordTimeText(
  value: unknown,
  today: (time: string) => string,
  { fallback = '—', language = getLanguage(), now = new Date() }: Options = {},
): string {
  const text = str(value, fallback)
  const time = new Date(text)
  if (Number.isNaN(time.getTime())) return text
  const locale = language === 'zh' ? 'zh-CN' : 'en-US'
  const clock = { hour: '2-digit', minute: '2-digit' } as const
  return time.toDateString() === now.toDateString()
    ? today(timeFormat(locale, clock).format(time))
    : timeFormat(locale, { month: 'short', day: 'numeric', ...clock }).format(time)
}
