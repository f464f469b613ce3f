/*
 * Draws the signed-in account's dropdown with its profile link, two links that lead out of the
 * app, and logout. Whether it is open is the parent's state; the menu merely reports toggling,
 * closing and logout through its callbacks.
 */
import { Globe, LogOut, Mail, User } from 'lucide-react'
import { SUPPORT_MAIL_LINK } from '../../../contract/shared-facts'
import { websiteUrl } from '../shared/desktop/makerAddresses'
import { getLanguage, useT } from '../shared/i18n'
import { Dropdown } from './Dropdown'

interface AccountMenuProps {
  account: string
  open: boolean
  onToggle: () => void
  onClose: () => void
  onLogout: () => void
}

export function AccountMenu({ account, open, onToggle, onClose, onLogout }: AccountMenuProps) {
  const t = useT()
  // Shared by the entries, so that choosing a link also closes the menu. On the logout button the
  // later `onClick` replaces this one: there only `onLogout` runs, and closing is up to the
  // parent.
  const item = { className: 'dropdown__item', role: 'menuitem', onClick: onClose }
  // A target of its own keeps the app's page in place, and `noopener` gives the opened page no
  // handle on this window.
  const outside = { ...item, target: '_blank', rel: 'noopener noreferrer' }
  return (
    <Dropdown
      className="product-account-menu"
      label={`${t('accountMenu.label')} ${account}`}
      tooltip={account}
      toggle={<span className="product-account-menu__account">{account}</span>}
      panelLabel={t('accountMenu.label')}
      menu
      open={open}
      onToggle={onToggle}
      onClose={onClose}
    >
      <a {...item} href="#/settings?section=profile">
        <User aria-hidden />
        {t('accountMenu.profile')}
      </a>
      <hr />
      <a {...outside} href={SUPPORT_MAIL_LINK}>
        <Mail aria-hidden />
        {t('accountMenu.contact')}
      </a>
      <a {...outside} href={websiteUrl(getLanguage())}>
        <Globe aria-hidden />
        {t('accountMenu.website')}
      </a>
      <hr />
      <button {...item} type="button" data-tone="danger" onClick={onLogout}>
        <LogOut aria-hidden />
        {t('accountMenu.logout')}
      </button>
    </Dropdown>
  )
}
