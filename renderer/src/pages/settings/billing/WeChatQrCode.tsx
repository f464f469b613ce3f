/*
 * Draws a payment code as a QR image and shows a spinner until it is ready, or a warning if
 * drawing fails. The image is stored with the code it was made from, so a render can tell whether
 * it belongs to the current one.
 */
import { LoaderCircle } from 'lucide-react'
import { toDataURL } from 'qrcode'
import { useEffect, useState } from 'react'
import { useT } from '../../../shared/i18n'
import { Notice } from '../../../shared/kit/layout'

export function WeChatQrCode({ code }: { code: string }) {
  const t = useT()
  const [drawn, setDrawn] = useState({ code: '', image: '' })

  useEffect(() => {
    let wanted = true
    const show = (image: string) => wanted && setDrawn({ code, image })
    // A failure is stored as an empty image under its code, which ends the spinner and leads to
    // the warning.
    toDataURL(code, { errorCorrectionLevel: 'M', margin: 1, width: 280 }).then(show, () => show(''))
    return () => {
      wanted = false
    }
  }, [code])

  // A code of another order would take the money for that one.
  if (drawn.code !== code) {
    return (
      <p className="billing-qr" role="status">
        <LoaderCircle className="spinner" aria-hidden />
        {t('settings.checkout.qrGenerating')}
      </p>
    )
  }
  if (!drawn.image) return <Notice tone="warning">{t('settings.checkout.qrFailed')}</Notice>
  return <img className="billing-qr" src={drawn.image} alt={t('settings.checkout.qrAlt')} />
}
