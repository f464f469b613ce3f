/*
 * Draws the bar across the top of the app, with the brand, the main navigation, and the language,
 * help and account controls. The active route comes in as a prop and is only marked here; the
 * links change it through the URL hash. Version and account are read from contexts, so the bar has
 * to stand beneath their providers.
 */
import { useState } from 'react'
import { rendererAssetUrl } from '../shared/desktop/rendererAssets'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { AccountMenu } from './AccountMenu'
import { useAppVersion } from './contexts/AppVersionContext'
import { useCloudAccount } from './contexts/CloudAccountContext'
import { HelpMenu } from './HelpMenu'
import { LanguageMenu } from './LanguageMenu'
import { navItems, type RouteId } from './routes'
import { WelcomeBenefitTrigger } from './WelcomeBenefit'

export function TopBar({ activeRoute }: { activeRoute: RouteId }) {
  const t = useT()
  return (
    <header className="top-bar">
      <Brand />
      <nav className="top-bar__navigation" aria-label={t('common.primaryNav')}>
        {navItems.map(({ route, label }) => (
          <a key={route} href={`#/${route}`} aria-current={route === activeRoute ? 'page' : undefined}>
            {t(label)}
          </a>
        ))}
      </nav>
      <div className="top-bar__actions">
        <LanguageMenu />
        <HelpMenu />
        <Account />
      </div>
    </header>
  )
}

function Brand() {
  const t = useT()
  const version = useAppVersion()
  // Nothing sets this back, so a logo that failed once stays hidden until the brand is mounted
  // anew.
  const [logoMissing, setLogoMissing] = useState(false)
  const title = t('brand.title')
  // The version is empty until the backend has told it; until then both the tooltip and the line
  // under the name leave it out.
  return (
    <a className="top-bar__brand" href="#/overview" title={version ? `${title} v${version}` : title}>
      <img
        src={rendererAssetUrl('vantorel-logo.png')}
        alt={t('brand.logoAlt')}
        hidden={logoMissing}
        onError={() => setLogoMissing(true)}
      />
      <span>
        <strong>{title}</strong>
        {version && <small>v{version}</small>}
      </span>
    </a>
  )
}

function Account() {
  const t = useT()
  const cloud = useCloudAccount()
  // Both are needed: a session that is authenticated but has no account to show still gets the
  // login button.
  if (!cloud.authenticated || !cloud.account) {
    return (
      <Button variant="secondary" compact onClick={() => cloud.setAuthOpen(true)}>
        {t('topbar.login')}
      </Button>
    )
  }
  // The trigger decides for itself whether there is an offer to show, and may draw nothing beside
  // the menu.
  return (
    <>
      <WelcomeBenefitTrigger benefit={cloud.welcomeBenefit} onOpen={cloud.openWelcomeReminder} />
      <AccountMenu
        account={cloud.account}
        open={cloud.accountMenuOpen}
        onToggle={cloud.toggleAccountMenu}
        onClose={cloud.closeAccountMenu}
        onLogout={cloud.openLogout}
      />
    </>
  )
}
