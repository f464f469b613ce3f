/*
 * Holds the state behind the profile and password sections and does their saving. The drafts live
 * here and not in the sections, which are unmounted when the mode changes. A profile edit goes
 * from the draft through editedProfile and a website check to the backend, then covers the account
 * prop until a reload succeeds. A password change passes passwordProblem first, and its outcome
 * either empties the fields or sets passwordError.
 */
import { useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { useTyped } from '../../shared/hooks/useTyped'
import { useT } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { useToldAction } from '../../shared/useToldAction'
import type { SettingsAccount } from './data/settingsAccount'
import {
  EMPTY_PASSWORDS,
  editedProfile,
  isWebsiteAccepted,
  type PasswordDraft,
  type ProfileDraft,
  passwordProblem,
  withSavedProfile,
} from './profileViewModel'
import { SettingsPasswordSection } from './SettingsPasswordSection'
import { SettingsProfileSection } from './SettingsProfileSection'

interface SettingsProfileWorkspaceProps {
  /** Null while another section is shown; what was typed stays. */
  mode: 'profile' | 'password' | null
  account: SettingsAccount
  onSettingsChanged: () => void
  reloadAccount: () => Promise<{ ok: boolean }>
  onOpenCloudAuth: () => void
}

/** The operator's cloud account: who they are, and their password. */
export function SettingsProfileWorkspace(props: SettingsProfileWorkspaceProps) {
  const { mode, onSettingsChanged, reloadAccount, onOpenCloudAuth } = props
  const t = useT()
  // Each action has its own busy flag, so a running password change does not lock the profile
  // form, nor the other way round.
  const saving = useToldAction('settings-profile')
  const changing = useToldAction('settings-password')
  const { lastAccount } = useCloudAccount()
  // Null means not editing, {} means editing with nothing typed yet, and an entry such as {
  // website: '' } is there only for a field that was touched.
  const [draft, setDraft] = useTyped<ProfileDraft | null>(`profile of ${lastAccount}`, () => null)
  // Until the account has been read again: it would still show, and write back, what was there before.
  const [saved, setSaved] = useState<ProfileDraft>({})
  // From here on, account is the merged view. Both the sections and the next save use it, so a
  // second edit starts from the values just saved and not from the older prop.
  const account = withSavedProfile(props.account, saved)
  const [passwords, setPasswords] = useState<PasswordDraft>(EMPTY_PASSWORDS)
  const [passwordError, setPasswordError] = useState('')
  const canEdit = account.accountAvailable && account.cloudSignedIn

  async function saveProfileEdit() {
    if (saving.busy) return
    if (!canEdit) {
      pushToast(t('settings.unavailable.profile'), 'warning')
      return
    }
    const profile = editedProfile(account.profile, draft ?? {})
    // A refused website returns before the request and before setDraft, so the form stays open
    // with the text as typed.
    if (!isWebsiteAccepted(profile.website)) {
      pushToast(t('settings.profile.websiteInvalid'), 'warning')
      return
    }
    if (!(await saving.run(() => api.updateAccountProfile(profile), t('settings.profile.savedAlert')))) return
    // By now, the next edit may have begun.
    setDraft((current) => (current === draft ? null : current))
    setSaved(profile)
    onSettingsChanged()
    // Drops the overlay only if it is still the one this save set. If profile A is saved and then
    // B before A's reload ends, last is B, so A's reload leaves it alone. A failed reload keeps
    // the overlay too.
    if ((await reloadAccount()).ok) setSaved((last) => (last === profile ? {} : last))
  }

  async function submitPassword() {
    if (changing.busy) return
    if (!account.passwordAvailable) {
      pushToast(t('settings.unavailable.account'), 'warning')
      return
    }
    const problem = passwordProblem(passwords)
    // Set on each checked attempt, so that an earlier message goes away as soon as the input
    // passes.
    setPasswordError(problem ? t(problem) : '')
    if (problem) return
    const changed = await changing.run(
      () => api.changePassword(passwords.old, passwords.next),
      t('settings.password.saved'),
    )
    // The fields are emptied on success only; after a failure the typed text stays for another
    // attempt.
    if (changed) setPasswords(EMPTY_PASSWORDS)
    // The browser may have sent it twice: then the old password is refused because the first time was heard.
    else setPasswordError(t('settings.password.unconfirmed'))
  }

  if (mode === 'profile') {
    return (
      <SettingsProfileSection
        account={account}
        draft={draft}
        canEdit={canEdit}
        busy={saving.busy}
        onBeginEdit={() => setDraft({})}
        onCancelEdit={() => setDraft(null)}
        onFieldChange={(field, text) => setDraft((last) => ({ ...last, [field]: text }))}
        onSave={saveProfileEdit}
        onOpenCloudAuth={onOpenCloudAuth}
        onRetry={onSettingsChanged}
      />
    )
  }
  if (mode === 'password') {
    return (
      <SettingsPasswordSection
        email={account.profileEmail}
        passwords={passwords}
        error={passwordError}
        disabled={!account.passwordAvailable || changing.busy}
        onFieldChange={(field, text) => setPasswords((last) => ({ ...last, [field]: text }))}
        onSubmit={submitPassword}
        onRetry={account.unconfirmed ? onSettingsChanged : null}
      />
    )
  }
  return null
}
