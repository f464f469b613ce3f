/*
 * Draws two cards of the overview page: the state of each cloud service, and the credits of the
 * account. The rows arrive fully worded from the view model, so nothing is formatted or fetched
 * here. Only the sign-in state is read directly, from the cloud account context, and it decides
 * whether the account rows are shown or give way to a request to sign in.
 */
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { OverviewCloudAccountViewModel } from './overviewDashboardViewModel'

export function OverviewCloudAccountSection({ cloudAccount }: { cloudAccount: OverviewCloudAccountViewModel }) {
  const t = useT()
  const { authenticated, sessionStatus } = useCloudAccount()
  // While the session is in any state but 'ready', the rows stay visible, so nobody is told to
  // sign in before that is known.
  const isSignedOut = !authenticated && sessionStatus === 'ready'
  return (
    <>
      <PanelCard className="overview-cloud">
        <h2>{t('overview.cloud')}</h2>
        {cloudAccount.services.map(({ key, label, detail, meta, statusLabel, statusTone }) => (
          <div key={key} className="overview-cloud__row">
            <div>
              <h3>{label}</h3>
              <p>{detail}</p>
              {meta && <small>{meta}</small>}
            </div>
            <span className="status-badge" data-tone={statusTone}>
              {statusLabel}
            </span>
          </div>
        ))}
      </PanelCard>
      <PanelCard className="overview-account">
        <h2>{t('overview.creditsAccount')}</h2>
        {isSignedOut && <p>{t('settings.billing.loginRequiredTitle')}</p>}
        <dl hidden={isSignedOut}>
          {cloudAccount.accountRows.map(({ key, label, value }) => (
            <div key={key} className="preference-row">
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        <a className="button" data-variant="secondary" href="#/settings?section=account">
          {t('overview.viewCredits')}
        </a>
      </PanelCard>
    </>
  )
}
