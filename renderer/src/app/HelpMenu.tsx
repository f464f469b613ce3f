/*
 * Offers three help pages in a dropdown, as links that open in a new tab. The addresses are looked
 * up while drawing, from the language that is current then.
 */
import { CircleQuestionMark } from 'lucide-react'
import { useState } from 'react'
import { helpMenuUrls } from '../shared/desktop/makerAddresses'
import { rendererAssetUrl } from '../shared/desktop/rendererAssets'
import { getLanguage, useT } from '../shared/i18n'
import { Dropdown } from './Dropdown'

export function HelpMenu() {
  const t = useT()
  const [open, setOpen] = useState(false)
  // Set once the picture fails to load; a drawn icon then takes its place until the menu is
  // mounted again.
  const [imageMissing, setImageMissing] = useState(false)
  // Also runs when a link is clicked: the page opens in another tab, and the panel would otherwise
  // stay open in this one.
  const close = () => setOpen(false)
  const { manual, hardware, faq } = helpMenuUrls(getLanguage())
  const pages = [
    { label: t('topbar.help.userManual'), url: manual },
    { label: t('topbar.help.hardwareSetup'), url: hardware },
    { label: t('topbar.help.faq'), url: faq },
  ]
  return (
    <Dropdown
      label={t('topbar.help')}
      tooltip={t('topbar.help')}
      toggle={
        imageMissing ? (
          <CircleQuestionMark aria-hidden />
        ) : (
          <img
            className="help-menu__image"
            src={rendererAssetUrl('help-center-icon.png')}
            alt=""
            onError={() => setImageMissing(true)}
          />
        )
      }
      panelId="product-help-menu-panel"
      panelLabel={t('topbar.help')}
      open={open}
      onToggle={() => setOpen(!open)}
      onClose={close}
    >
      {pages.map(({ label, url }) => (
        <a key={url} className="dropdown__item" href={url} target="_blank" rel="noopener noreferrer" onClick={close}>
          {label}
        </a>
      ))}
    </Dropdown>
  )
}
