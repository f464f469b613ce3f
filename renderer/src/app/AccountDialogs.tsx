/*
 * Shows the sign-in, welcome and logout dialogs according to flags in the cloud account context,
 * and hands their answers back to it. It keeps no state of its own, so any screen can open one of
 * them through the context. The flags are tested separately, hence one dialog does not shut out
 * another.
 */
import { LogOut } from 'lucide-react'
import { useT } from '../shared/i18n'
import { ConfirmDialog } from '../shared/kit/ConfirmDialog'
import { CloudAuthModal } from './CloudAuthModal'
import { useCloudAccount } from './contexts/CloudAccountContext'
import { WelcomeBenefitReminder } from './WelcomeBenefit'

/** The dialogs about the cloud account that can open over any screen. */
export function AccountDialogs() {
  const t = useT()
  const cloud = useCloudAccount()

  // Turns a falsy answer of the refresh into a rejection, because the sign-in dialog awaits this
  // function and would otherwise take an unread account for a successful sign-in.
  async function readAccount() {
    // Without a text of its own, the dialog says that the account could not be read.
    if (!(await cloud.refreshAfterAuth('login'))) throw new Error('')
  }

  return (
    <>
      {cloud.authOpen && <CloudAuthModal onClose={() => cloud.setAuthOpen(false)} onAuthenticated={readAccount} />}
      {cloud.welcomeReminderOpen && (
        <WelcomeBenefitReminder
          benefit={cloud.welcomeBenefit}
          busy={cloud.welcomeBusy}
          error={cloud.welcomeError}
          regionReady={cloud.regionCurrencyReady}
          unasked={cloud.welcomeReminderUnasked}
          onLater={cloud.dismissWelcomeReminder}
          onOpenClaim={cloud.claimWelcome}
        />
      )}
      {cloud.logoutOpen && (
        <ConfirmDialog
          title={t('settings.cloud.logoutTitle')}
          hint={t('settings.cloud.logoutHint')}
          onClose={cloud.closeLogout}
          confirmTone="danger"
          confirmIcon={<LogOut aria-hidden />}
          confirmLabel={t('accountMenu.logout')}
          busy={cloud.logoutBusy}
          dismissible
          onConfirm={cloud.logout}
        >
          <p>{t('settings.cloud.logoutWarning')}</p>
        </ConfirmDialog>
      )}
    </>
  )
}
