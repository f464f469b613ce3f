import { getLanguage, type Language, languageConfig } from '../i18n'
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
  return time.toDateString() === now.toDateString()
    ? today(timeFormat(listLocale(language), CLOCK).format(time))
    : dayAndTimeText(time, language)
}

const CLOCK = { hour: '2-digit', minute: '2-digit' } as const

/** In lists, all languages but Chinese have the English form. */
const listLocale = (language: Language) => (language === 'zh' ? 'zh-CN' : 'en-US')

/** The day and the time, as lists show them. */
export const dayAndTimeText = (time: Date, language = getLanguage()) =>
  timeFormat(listLocale(language), { month: 'short', day: 'numeric', ...CLOCK }).format(time)

/** The whole date and the time, in the form of the application's language. */
export const dateAndTimeText = (time: Date, form?: Intl.DateTimeFormatOptions) =>
  time.toLocaleString(languageConfig(getLanguage()).intlLocale, form)
