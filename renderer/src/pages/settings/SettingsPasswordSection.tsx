/*
 * Draws the password card: the account's email, the password inputs and a submit button. It holds
 * no state of its own. Values come in through props, each change goes out through onFieldChange
 * with the field's key, and submitting calls onSubmit without arguments because the parent already
 * has the draft.
 */
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ErrorNotice, ProductField } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Unavailable } from '../../shared/kit/Unavailable'
import type { PasswordDraft } from './profileViewModel'

/**
 * Each name is a key of PasswordDraft, and "as const" keeps it a literal type, so that
 * passwords[name] and onFieldChange(name, ...) type-check; a plain string would not.
 */
const FIELDS = [
  { name: 'old', label: 'settings.password.old', autoComplete: 'current-password' },
  { name: 'next', label: 'settings.password.new', autoComplete: 'new-password' },
  { name: 'confirm', label: 'settings.password.confirm', autoComplete: 'new-password' },
] as const

interface SettingsPasswordSectionProps {
  email: string
  passwords: PasswordDraft
  error: string
  /**
   * Locks the inputs and the submit button together, but not the retry, so the account can be read
   * again while the form is unusable.
   */
  disabled: boolean
  onFieldChange: (field: keyof PasswordDraft, text: string) => void
  onSubmit: () => void
  /** Reads the account again; null when it was read. */
  onRetry: (() => void) | null
}

export function SettingsPasswordSection(props: SettingsPasswordSectionProps) {
  const { email, passwords, error, disabled, onFieldChange, onSubmit, onRetry } = props
  const t = useT()
  return (
    <PanelCard className="settings-card">
      <CardHeader title={t('settings.section.password')} />
      <dl className="settings-facts">
        <div>
          <dt>{t('settings.profile.email')}</dt>
          <dd>{email}</dd>
        </div>
      </dl>
      {onRetry && <Unavailable text={t('settings.unavailable.account')} onRetry={onRetry} />}
      <form
        className="settings-form"
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load a new page.
          event.preventDefault()
          onSubmit()
        }}
      >
        {FIELDS.map(({ name, label, autoComplete }) => (
          <ProductField key={name} label={t(label)}>
            <input
              type="password"
              placeholder={t(label)}
              autoComplete={autoComplete}
              value={passwords[name]}
              disabled={disabled}
              onChange={({ currentTarget }) => onFieldChange(name, currentTarget.value)}
            />
          </ProductField>
        ))}
        <ErrorNotice error={error} />
        <Button type="submit" variant="primary" disabled={disabled}>
          {t('settings.password.submit')}
        </Button>
      </form>
    </PanelCard>
  )
}
