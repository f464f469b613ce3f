/*
 * Lets the operator switch the language from a dropdown. A new choice is saved first and applied
 * afterwards, so a refused save leaves the old language in use and the menu open for another try.
 */
import { Check, Languages } from 'lucide-react'
import { useState } from 'react'
import { describeApiErrorNotice } from '../shared/api'
import { getLanguage, type Language, languageConfig, SUPPORTED_LANGUAGES, setLanguage, useT } from '../shared/i18n'
import { dismissToast, pushNoticeToast } from '../shared/kit/toast'
import { saveLanguage } from './contexts/saveLanguage'
import { Dropdown } from './Dropdown'

/**
 * One key for showing and dismissing, so a new choice can take away the notice of the last
 * refusal.
 */
const REFUSAL = 'language-refused'

interface LanguageMenuProps {
  /** Saves the choice at the backend; without it, the choice lasts until the saved one is read again. */
  persist?: boolean
  panelId?: string
}

export function LanguageMenu({ persist = true, panelId = 'product-language-menu-panel' }: LanguageMenuProps) {
  const t = useT()
  const current = getLanguage()
  const { nativeLabel, htmlLang } = languageConfig(current)
  const [open, setOpen] = useState(false)
  const [saving, setSaving] = useState(false)

  async function choose(language: Language) {
    // Ignores a second choice while the first is still being saved.
    if (saving) return
    dismissToast(REFUSAL)
    // Choosing the current language skips the save and goes on to close the menu.
    if (language !== current && persist) {
      setSaving(true)
      try {
        await saveLanguage(language)
      } catch (error) {
        pushNoticeToast(describeApiErrorNotice(error), { key: REFUSAL })
        // `finally` still runs after this return, so the options are enabled again.
        return
      } finally {
        setSaving(false)
      }
    }
    setLanguage(language)
    setOpen(false)
  }

  return (
    <Dropdown
      label={`${t('topbar.language')}: ${nativeLabel}`}
      tooltip={t('topbar.language')}
      icon={<Languages aria-hidden />}
      toggle={<span lang={htmlLang}>{nativeLabel}</span>}
      panelId={panelId}
      panelLabel={t('topbar.language')}
      open={open}
      onToggle={() => setOpen(!open)}
      onClose={() => setOpen(false)}
    >
      {SUPPORTED_LANGUAGES.map((language) => (
        <button
          key={language}
          type="button"
          className="dropdown__item"
          lang={languageConfig(language).htmlLang}
          aria-current={language === current || undefined}
          disabled={saving}
          onClick={() => choose(language)}
        >
          <Check className="dropdown__check" aria-hidden />
          {languageConfig(language).nativeLabel}
        </button>
      ))}
    </Dropdown>
  )
}
