/*
 * Lets the operator choose the interface language, or reset the stored choice after a
 * confirmation. A choice goes straight to `preferences.changeLanguage`, while the reset runs
 * through `action` and then has the language initialised again through the context's `retry`. The
 * dialog's visibility is the only state kept here.
 */
import { useState } from 'react'
import { useLanguageInit } from '../../app/contexts/LanguageInitContext'
import { api } from '../../shared/api'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { type Language, SUPPORTED_LANGUAGES, useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { pushToast } from '../../shared/kit/toast'
import type { PreferencesState } from './data/usePreferences'
import { SettingsRow } from './SettingsRow'

export function SettingsLanguage({ preferences, action }: { preferences: PreferencesState; action: AsyncAction }) {
  const t = useT()
  const { retry } = useLanguageInit()
  const [resetting, setResetting] = useState(false)

  async function resetLanguage() {
    // On failure the dialog stays open, so the operator can try again or cancel.
    if (!(await action.run(api.resetLanguagePreference))) return
    setResetting(false)
    // Only after the backend has dropped the preference; earlier, the old one could be found
    // again.
    retry()
    pushToast(t('settings.software.languageResetDone'))
  }

  // The cast to `Language` in the select holds because its options are built from
  // `SUPPORTED_LANGUAGES` alone.
  return (
    <>
      <SettingsRow as="label" title={t('settings.software.language')} description={t('settings.software.langHint')}>
        <select
          value={preferences.language}
          onChange={({ currentTarget }) => preferences.changeLanguage(currentTarget.value as Language)}
        >
          {SUPPORTED_LANGUAGES.map((language) => (
            <option key={language} value={language}>
              {t(`settings.language.${language}`)}
            </option>
          ))}
        </select>
      </SettingsRow>
      <div className="settings-row__below">
        <Button variant="secondary" compact disabled={action.busy} onClick={() => setResetting(true)}>
          {t('settings.software.languageReset')}
        </Button>
      </div>
      {resetting && (
        <SettingsLanguageResetModal busy={action.busy} onClose={() => setResetting(false)} onConfirm={resetLanguage} />
      )}
    </>
  )
}

/**
 * These names must match those of `ConfirmDialog`, which receives them by spread.
 */
interface SettingsLanguageResetModalProps {
  busy: boolean
  onClose: () => void
  onConfirm: () => unknown
}

function SettingsLanguageResetModal(props: SettingsLanguageResetModalProps) {
  const t = useT()
  return (
    <ConfirmDialog
      {...props}
      title={t('settings.software.languageResetTitle')}
      confirmLabel={t('settings.software.languageResetConfirm')}
    >
      <p>{t('settings.software.languageResetBody')}</p>
    </ConfirmDialog>
  )
}
