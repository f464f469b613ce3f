/*
 * Builds the product's web addresses for a language, whose configuration supplies the locale parts
 * of the paths.
 */
import { type Language, languageConfig } from '../i18n'

// The shell opens only addresses on its own list.
const CLOUD_PORTAL = 'https://cloud.vantorel.example'
export const HARDWARE_WIKI = 'https://wiki.vantorel.example'

export function websiteUrl(language: Language): string {
  return `${CLOUD_PORTAL}/${languageConfig(language).vantorelLocale}/robotics`
}

/**
 * An empty wiki locale is filtered out, so the hardware address gets no doubled slash.
 */
export function helpMenuUrls(language: Language) {
  const { vantorelLocale, halvekWikiLocale } = languageConfig(language)
  const manual = `${CLOUD_PORTAL}/${vantorelLocale}/docs/robotics`
  return {
    manual,
    hardware: [HARDWARE_WIKI, halvekWikiLocale, 'robotics'].filter(Boolean).join('/'),
    faq: `${manual}/faq/common-issues`,
  }
}
