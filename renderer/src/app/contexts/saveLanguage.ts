import { api } from '../../shared/api'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { type Language, setLanguage } from '../../shared/i18n'

/** Puts a language on the page once the backend has saved it: a refusal is told in the one that the operator reads. */
export async function saveLanguage(language: Language): Promise<void> {
  await api.updatePreferences({ language })
  setLanguage(language)
  trackAnalyticsEvent('select_language', { lang: language })
}
