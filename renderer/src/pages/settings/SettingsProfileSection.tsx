/*
 * Shows the cloud profile card in a state chosen from the account and the draft passed in. A
 * signed-in account gets an edit button or, once there is a draft, a form with cancel and save.
 * Below that, an unconfirmed account gets a retry before anything else is considered, a signed-in
 * one its facts, an awaited session a skeleton, and the rest a sign-in prompt. Nothing typed is
 * stored here: changes go out through callbacks and come back as new props.
 */
import { useId } from 'react'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ProductField } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Skeleton } from '../../shared/kit/Skeleton'
import { Unavailable } from '../../shared/kit/Unavailable'
import { str } from '../../shared/records/settingsRecord'
import type { SettingsAccount } from './data/settingsAccount'
import { PROFILE_FIELDS, type ProfileDraft, type ProfileField, profileRows } from './profileViewModel'

interface SettingsProfileSectionProps {
  account: SettingsAccount
  /** Null while the profile is only shown. */
  draft: ProfileDraft | null
  /**
   * Disables both Edit and Save while Cancel stays usable, so an edit that can no longer be saved
   * can still be left.
   */
  canEdit: boolean
  /**
   * Set while a save runs. It freezes the fields and is handed to the save button, but Cancel is
   * not bound to it.
   */
  busy: boolean
  onBeginEdit: () => void
  onCancelEdit: () => void
  /**
   * Gets the whole new text of one field. The input shows draft[field] and falls back to the
   * stored value only when the draft has no entry: a field that was emptied holds '' and stays
   * empty, because ?? passes over null and undefined only.
   */
  onFieldChange: (field: ProfileField, text: string) => void
  onSave: () => void
  onOpenCloudAuth: () => void
  /** Reads again what could not be read. */
  onRetry: () => void
}

export function SettingsProfileSection(props: SettingsProfileSectionProps) {
  const { account, draft, canEdit, busy, onBeginEdit, onCancelEdit, onFieldChange, onSave } = props
  const t = useT()
  // The save button sits in the card header, outside the form, and submits it only because its
  // form attribute carries this id. useId keeps the id unique should the card be mounted more than
  // once.
  const formId = useId()
  const { username, cloudSignedIn } = account
  // A draft alone does not open the form: when the account is not signed in, the fields and their
  // buttons go, even if a draft is still passed. The null check also lets the type checker accept
  // draft[field] inside the form.
  const editing = cloudSignedIn && draft !== null

  return (
    <PanelCard className="settings-card">
      <CardHeader title={t('settings.section.profile')}>
        {cloudSignedIn && !editing && (
          <Button variant="secondary" compact disabled={!canEdit} onClick={onBeginEdit}>
            {t('common.edit')}
          </Button>
        )}
        {editing && (
          <div className="settings-card__actions">
            <Button variant="secondary" compact onClick={onCancelEdit}>
              {t('common.cancel')}
            </Button>
            <DeliberateButton type="submit" form={formId} variant="primary" compact busy={busy} disabled={!canEdit}>
              {t('common.save')}
            </DeliberateButton>
          </div>
        )}
      </CardHeader>
      <div className="settings-person">
        <span className="settings-person__initial" aria-hidden>
          {[...username][0]?.toUpperCase()}
        </span>
        <div>
          <strong>{username}</strong>
          <p>{account.profileEmail}</p>
        </div>
      </div>
      {editing && (
        <form
          id={formId}
          noValidate
          onSubmit={(event) => {
            // Saving runs in script, so the browser must not submit the form and load a new page.
            event.preventDefault()
            onSave()
          }}
        >
          <fieldset className="settings-fields" disabled={busy}>
            {PROFILE_FIELDS.map((field) => (
              <ProductField key={field} label={t(`settings.profile.${field}`)}>
                <input
                  value={draft[field] ?? str(account.profile[field], '')}
                  onChange={({ currentTarget }) => onFieldChange(field, currentTarget.value)}
                  {...(field === 'website' && {
                    type: 'url',
                    inputMode: 'url',
                    autoComplete: 'url',
                    placeholder: t('settings.profile.websitePlaceholder'),
                  })}
                />
                {field === 'website' && <small>{t('settings.profile.websiteHint')}</small>}
              </ProductField>
            ))}
          </fieldset>
        </form>
      )}
      {account.unconfirmed ? (
        <Unavailable text={t('settings.unavailable.profile')} onRetry={props.onRetry} />
      ) : cloudSignedIn ? (
        <dl className="settings-facts">
          {profileRows(account, editing, t).map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      ) : account.sessionAwaited ? (
        <Skeleton parts={['text', 'text', 'text']} />
      ) : (
        <div className="settings-sign-in">
          <p>{t('settings.cloud.loginPrompt')}</p>
          <Button variant="primary" onClick={props.onOpenCloudAuth}>
            {t('settings.cloud.login')}
          </Button>
        </div>
      )}
    </PanelCard>
  )
}
