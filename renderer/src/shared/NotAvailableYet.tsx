import { Construction } from 'lucide-react'
import { getLanguage, type Language, type TranslationKey, useT } from './i18n'

// Here and not among the texts, because it goes with the last screen that is missing.
const SENTENCE: Readonly<Record<Language, string>> = {
  zh: '这个页面还在开发中，暂时不能使用。',
  en: 'This screen is still being built and cannot be used yet.',
  ja: 'この画面は開発中のため、まだご利用いただけません。',
  fr: 'Cet écran est en cours de réalisation et n’est pas encore utilisable.',
}

/** Stands in for a screen that a later version brings. */
export function NotAvailableYet({ title }: { title: Extract<TranslationKey, `nav.${string}`> }) {
  const t = useT()
  return (
    <section className="not-available-yet">
      <Construction aria-hidden />
      <h1>{t(title)}</h1>
      <p>{SENTENCE[getLanguage()]}</p>
    </section>
  )
}
