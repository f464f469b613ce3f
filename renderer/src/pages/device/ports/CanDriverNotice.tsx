/*
 * Tells the operator that the CAN driver is unavailable and offers ways to its page: opening it,
 * copying its address, or reading the install guide. When opening through the shell fails, control
 * falls through to copying, and when copying fails, to showing the address.
 */
import { HARDWARE_WIKI } from '../../../shared/desktop/makerAddresses'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { pushToast } from '../../../shared/kit/toast'

/** The driver's page; the shell lets this host through. */
const DRIVER_PAGE = 'https://can-adapter.example/pcan-usb'

export function CanDriverNotice({ busy }: { busy: boolean }) {
  const t = useT()

  async function openDriverPage() {
    // The bridge exists only inside the desktop shell; in a plain browser the page opens in a new
    // tab.
    const open = window.webui?.openExternalUrl
    // With `noopener` the browser returns null even on success, so this path has no result to
    // check.
    if (!open) window.open(DRIVER_PAGE, '_blank', 'noopener,noreferrer')
    else if (!(await open(DRIVER_PAGE))) await copyAddress('error')
  }

  // The tone tells why the address is offered: 'error' after a failed opening, 'info' when the
  // operator asked for it.
  async function copyAddress(tone: 'info' | 'error') {
    try {
      // A missing `navigator.clipboard` throws inside the `try` as well, so it ends in the same
      // fallback as a refused write.
      await navigator.clipboard.writeText(DRIVER_PAGE)
      pushToast(t('device.can.driverDialog.manualToast'), tone)
    } catch {
      // Without a clipboard the operator needs the address itself, for as long as it takes to copy it.
      pushToast(DRIVER_PAGE, tone, { persistent: true })
    }
  }

  return (
    <Notice tone="bad">
      <p>
        <strong>{t('device.can.pcanUnavailable')}</strong> {t('device.can.driverDialog.body')}
      </p>
      <div className="device-driver__actions">
        <Button variant="primary" disabled={busy} onClick={openDriverPage}>
          {t('device.can.driverDialog.install')}
        </Button>
        <button type="button" className="device-link" onClick={() => copyAddress('info')}>
          {t('device.can.driverDialog.manualOpen')}
        </button>
        <a href={`${HARDWARE_WIKI}/robotics/k330-rs#pcan-usb`} target="_blank" rel="noopener noreferrer">
          {t('device.can.driverDialog.installGuide')}
        </a>
      </div>
    </Notice>
  )
}
