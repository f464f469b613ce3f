import { useSyncExternalStore } from 'react'
import { DICTS } from './dictionaries'
import { isSupportedLanguage, type Language, languageConfig } from './languages'
import type { TranslationValues, Translator } from './types'

export {
  isSupportedLanguage,
  LANGUAGE_CONFIG,
  type Language,
  languageCatalogStatus,
  languageConfig,
  SUPPORTED_LANGUAGES,
} from './languages'
export type { TranslationKey, TranslationValues, Translator } from './types'

const LAST_LANGUAGE_KEY = 'vantorel.robotics.language'

// The backend keeps the operator's choice; this is only what the page shows at the moment.
let current: Language = 'zh'
const subscribers = new Set<() => void>()

/** The key's text in the current language; the key itself when there is none. */
export const t: Translator = (key: string, values?: TranslationValues) => translateForLanguage(current, key, values)

/** As `t`, but absent for a key without a text. */
export function translateOptional(key: string, values?: TranslationValues): string | undefined {
  return find(current, key, values)
}

export function translateForLanguage(language: Language, key: string, values?: TranslationValues): string {
  return find(language, key, values) ?? key
}

/** The translator, for a component that is drawn again when the language changes. */
export function useT(): Translator {
  useSyncExternalStore(subscribe, getLanguage)
  return t
}

export function getLanguage(): Language {
  return current
}

export function setLanguage(language: Language): void {
  // View models are also used without a page, in tests.
  if (typeof document !== 'undefined') {
    document.documentElement.lang = languageConfig(language).htmlLang
    try {
      window.localStorage.setItem(LAST_LANGUAGE_KEY, language)
    } catch {
      // The next start begins in Chinese until the backend has told the language.
    }
  }
  if (language === current) return
  current = language
  for (const notify of [...subscribers]) notify()
}

function subscribe(notify: () => void): () => void {
  subscribers.add(notify)
  return () => subscribers.delete(notify)
}

// Only own entries count: a task called "constructor" is looked up here too.
function find(language: Language, key: string, values?: TranslationValues): string | undefined {
  const texts = DICTS[language]
  const text = Object.hasOwn(texts, key) ? texts[key] : undefined
  if (text === undefined || !values) return text
  const counted = withOrdinalEndings(singularAfterOne(language, text, values), values)
  return counted.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? placeholder) : placeholder,
  )
}

const COUNTED: Partial<Record<Language, RegExp>> = {
  en: /\{(\w+)\}((?: automatically repairable| incomplete| selected| free| dropped| fewer| saved)? )(actions|tasks|episodes|datasets|runs|steps|frames|files|records|minutes|hours|times|reviews|resources|credits|paths)\b/g,
  // Where more words would have to follow, the text stays as it is.
  fr: /\{(\w+)\}(\s)(épisodes|étapes|images|minutes|heures|crédits)(?! (?:enregistrées|gratuits|ont|d’arriéré))\b/g,
}

/** "1 episodes" is no English. Only the text itself is changed, never a name that is filled in. */
function singularAfterOne(language: Language, text: string, values: TranslationValues): string {
  const counted = COUNTED[language]
  if (!counted) return text
  return text.replace(counted, (all, name: string, between: string, plural: string) =>
    String(values[name]) === '1' ? `{${name}}${between}${plural.slice(0, -1)}` : all,
  )
}

const ORDINALS = new Intl.PluralRules('en', { type: 'ordinal' })
const ORDINAL_ENDINGS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

/** Nor is "21th". */
const withOrdinalEndings = (text: string, values: TranslationValues) =>
  text.replace(/(\{(\w+)\})th\b/g, (all, number: string, name: string) => {
    const ending = ORDINAL_ENDINGS[ORDINALS.select(Number(values[name]))]
    return ending ? number + ending : all
  })

/** Until the backend has told the language, the page speaks as it did the last time. */
function beginAsLastTime() {
  if (typeof document === 'undefined') return
  try {
    const last = window.localStorage.getItem(LAST_LANGUAGE_KEY)
    if (isSupportedLanguage(last)) setLanguage(last)
  } catch {
    // As above.
  }
}

beginAsLastTime()
