/*
 * Asks for a language in a dialog that cannot be dismissed. The parent owns the choice: a click on
 * an option goes out through `onSelect`, and the texts change when `selected` comes back. The
 * texts are translated for that highlighted language, not for the one the application is set to.
 */
import { type Language, languageConfig, SUPPORTED_LANGUAGES, translateForLanguage } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import { useNextStepFocus } from './useNextStepFocus'

interface LanguageInitDialogProps {
  selected: Language
  busy: boolean
  error: string
  /**
   * While true, the options are locked and the one button calls `onRetry` in place of
   * `onContinue`.
   */
  readBlocked: boolean
  onSelect: (language: Language) => void
  onContinue: () => void
  onRetry: () => void
}

/** Speaks the highlighted language, while the page behind it waits for the choice. */
export function LanguageInitDialog({
  selected,
  busy,
  error,
  readBlocked,
  onSelect,
  onContinue,
  onRetry,
}: LanguageInitDialogProps) {
  // Goes on the title, button and error as `lang`, so a screen reader pronounces them in the
  // highlighted language even if the page has another.
  const { htmlLang } = languageConfig(selected)
  const nextStep = useNextStepFocus(busy)
  return (
    <Modal
      className="language-choice"
      title={<span lang={htmlLang}>{translateForLanguage(selected, 'languageInit.title')}</span>}
      dismissible={false}
      onClose={() => {}}
      footer={
        <Button
          ref={nextStep}
          className="language-choice__next"
          variant="primary"
          lang={htmlLang}
          busy={busy}
          data-autofocus
          onClick={readBlocked ? onRetry : onContinue}
        >
          {busy ? '…' : translateForLanguage(selected, readBlocked ? 'languageInit.retry' : 'languageInit.continue')}
        </Button>
      }
    >
      <div className="language-choice__options" role="radiogroup" aria-label="Language">
        {SUPPORTED_LANGUAGES.map((language) => (
          <LanguageOption
            key={language}
            language={language}
            checked={language === selected}
            disabled={busy || readBlocked}
            onChoose={() => onSelect(language)}
          />
        ))}
      </div>
      {error && (
        <p role="alert" lang={htmlLang}>
          {error}
        </p>
      )}
    </Modal>
  )
}

interface LanguageOptionProps {
  language: Language
  checked: boolean
  disabled: boolean
  /**
   * Called when the radio input changes, so choosing the checked option again does nothing.
   */
  onChoose: () => void
}

function LanguageOption({ language, checked, disabled, onChoose }: LanguageOptionProps) {
  // The English name is left out when it equals the native one, so such a language is not named
  // twice.
  const { nativeLabel, englishLabel, htmlLang } = languageConfig(language)
  return (
    <label className="language-choice__option" lang={htmlLang}>
      <input type="radio" name="first-language" checked={checked} disabled={disabled} onChange={onChoose} />
      <span>
        <strong>{nativeLabel}</strong>
        {englishLabel !== nativeLabel && <small lang="en">{englishLabel}</small>}
      </span>
    </label>
  )
}
