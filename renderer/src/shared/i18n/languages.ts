export const SUPPORTED_LANGUAGES = ['zh', 'en', 'ja', 'fr'] as const

export type Language = (typeof SUPPORTED_LANGUAGES)[number]

/** A partial language borrows the texts that it lacks from English. */
export type CatalogStatus = 'complete' | 'partial'

export interface LanguageConfig {
  catalogStatus: CatalogStatus
  /** The language's name in itself. */
  nativeLabel: string
  englishLabel: string
  htmlLang: string
  /** For dates and numbers. */
  intlLocale: string
  /** The path segment in links to the product portal and the manual. */
  vantorelLocale: string
  /** The path segment in links to the maker's hardware wiki; empty for none. */
  halvekWikiLocale: string
}

export const LANGUAGE_CONFIG: Readonly<Record<Language, LanguageConfig>> = {
  zh: {
    catalogStatus: 'complete',
    nativeLabel: '简体中文',
    englishLabel: 'Chinese (Simplified)',
    htmlLang: 'zh-CN',
    intlLocale: 'zh-CN',
    vantorelLocale: 'zh',
    halvekWikiLocale: 'cn',
  },
  en: {
    catalogStatus: 'complete',
    nativeLabel: 'English',
    englishLabel: 'English',
    htmlLang: 'en',
    intlLocale: 'en-US',
    vantorelLocale: 'en',
    halvekWikiLocale: '',
  },
  ja: {
    catalogStatus: 'complete',
    nativeLabel: '日本語',
    englishLabel: 'Japanese',
    htmlLang: 'ja',
    intlLocale: 'ja-JP',
    vantorelLocale: 'ja',
    halvekWikiLocale: 'ja',
  },
  fr: {
    catalogStatus: 'complete',
    nativeLabel: 'Français',
    englishLabel: 'French',
    htmlLang: 'fr',
    intlLocale: 'fr-FR',
    vantorelLocale: 'fr',
    halvekWikiLocale: '',
  },
}

export function isSupportedLanguage(value: unknown): value is Language {
  return SUPPORTED_LANGUAGES.some((language) => language === value)
}

export function languageConfig(language: Language): LanguageConfig {
  return LANGUAGE_CONFIG[language]
}

export function languageCatalogStatus(language: Language): CatalogStatus {
  return LANGUAGE_CONFIG[language].catalogStatus
}
