/*
 * Leads the operator through a purchase in one dialog with two stages. Without a pending checkout
 * it asks for payment method, agreement and, for some targets, an expiry; with one it shows the
 * order's status and what can still be done about it. The payment method, the expiry and the order
 * are held by the parent and change through callbacks, while the agreement tick lives in the first
 * stage. Both stages use the same Summary, first with the package's figures and then with those of
 * the order where it has them.
 */
import { ExternalLink, QrCode } from 'lucide-react'
import { useState } from 'react'
import { getLanguage, useT } from '../../../shared/i18n'
import { Button, DeliberateButton, onFirstClick } from '../../../shared/kit/Button'
import { Modal } from '../../../shared/kit/Modal'
import { BillingExpiryFields } from './BillingExpiryFields'
import { formatCredits, formatMoneyMinor } from './billingAmounts'
import type { BillingCheckoutExpirySelection } from './billingCheckoutExpiry'
import { type BillingPaymentMethod, type BillingPaymentOption, packageAmountForPayment } from './billingPayment'
import { membershipAgreementUrl } from './membershipAgreementUrl'
import { type BillingCheckoutTarget, checkoutStatusKeys, type PendingBillingCheckout } from './pendingCheckout'
import { WeChatQrCode } from './WeChatQrCode'

interface BillingCheckoutModalProps {
  target: BillingCheckoutTarget
  paymentOptions: BillingPaymentOption[]
  /** Null when the region offers none. */
  selectedPaymentMethod: BillingPaymentMethod | null
  /**
   * Null until there is an order. Its presence alone decides which stage is shown.
   */
  pendingCheckout: PendingBillingCheckout | null
  paymentPageOpened: boolean
  /** An action of the screen runs. */
  creating: boolean
  expirySelection: BillingCheckoutExpirySelection
  /**
   * Any text here blocks the confirm button and is shown beside the expiry fields.
   */
  expiryError: string
  onSelectPaymentMethod: (method: BillingPaymentMethod) => void
  onExpiryChange: (selection: BillingCheckoutExpirySelection) => void
  onConfirm: () => unknown
  onCheckStatus: () => unknown
  onRetryOrder: () => unknown
  onCancelOrder: () => unknown
  onClose: () => void
}

/** First what is bought and how it is paid, then how the payment goes. */
export function BillingCheckoutModal({ pendingCheckout, ...checkout }: BillingCheckoutModalProps) {
  // The stages are separate components, so a switch unmounts the one before. The agreement tick
  // goes with it: a later choice starts unticked.
  return pendingCheckout ? <PaymentStage pending={pendingCheckout} {...checkout} /> : <ChoiceStage {...checkout} />
}

/**
 * The stage is already decided when these props are passed on. PaymentStage adds the order back as
 * `pending`, there without null, so it needs no check for it.
 */
type StageProps = Omit<BillingCheckoutModalProps, 'pendingCheckout'>

/**
 * Confirming needs three things at once: the tick, a payment method and no expiry error. The price
 * depends on the method, because `packageAmountForPayment` works it out per method; while none is
 * selected the summary shows the unknown text. Payment options that are not available stay in the
 * list but cannot be chosen.
 */
function ChoiceStage({
  target,
  paymentOptions,
  selectedPaymentMethod,
  creating,
  expirySelection,
  expiryError,
  onSelectPaymentMethod,
  onExpiryChange,
  onConfirm,
  onClose,
}: StageProps) {
  const t = useT()
  // Starts false each time this stage is mounted, so that the operator agrees anew for each
  // purchase.
  const [agreed, setAgreed] = useState(false)
  return (
    <Modal
      className="billing-checkout"
      title={t('settings.checkout.title')}
      hint={t('settings.checkout.hint')}
      onClose={onClose}
      footer={
        <>
          <label className="billing-checkout__agreement">
            <input
              data-autofocus
              type="checkbox"
              checked={agreed}
              disabled={creating}
              onChange={(event) => setAgreed(event.currentTarget.checked)}
            />
            <span>
              {t('settings.checkout.agreementPrefix')}{' '}
              <a href={membershipAgreementUrl(getLanguage())} target="_blank" rel="noopener noreferrer">
                {t('settings.checkout.agreementLink')}
              </a>
            </span>
          </label>
          <Button variant="secondary" disabled={creating} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            busy={creating}
            disabled={!agreed || !selectedPaymentMethod || Boolean(expiryError)}
            onClick={onConfirm}
          >
            {t(creating ? 'settings.checkout.creating' : 'settings.checkout.confirm')}
          </Button>
        </>
      }
    >
      <Summary
        name={target.label}
        amount={selectedPaymentMethod ? packageAmountForPayment(target, selectedPaymentMethod, t) : t('common.unknown')}
        credits={target.credits}
      />
      {target.asksForExpiry && (
        <BillingExpiryFields
          selection={expirySelection}
          error={expiryError}
          disabled={creating}
          onChange={onExpiryChange}
        />
      )}
      <fieldset className="billing-choices" disabled={creating}>
        <legend>{t('settings.checkout.paymentMethod')}</legend>
        {paymentOptions.map(({ id, label, description, available, currency }) => (
          <label key={id} data-disabled={!available}>
            <input
              type="radio"
              name="billing-payment-method"
              checked={id === selectedPaymentMethod}
              disabled={!available}
              onChange={() => onSelectPaymentMethod(id)}
            />
            <span>
              <strong>{label}</strong>
              <small>{description}</small>
            </span>
            <small>{available ? currency : t('settings.checkout.unavailable')}</small>
          </label>
        ))}
      </fieldset>
    </Modal>
  )
}

/**
 * Statuses left out here get 'warn' where the badge is drawn, so a new status needs no entry
 * unless it is clearly good or bad.
 */
const TONES: { [Status in PendingBillingCheckout['status']]?: string } = {
  fulfilled: 'good',
  failed: 'bad',
  payment_failed: 'bad',
}

/**
 * Follows an order that exists. Checking, retrying and cancelling wait while another action runs,
 * but the last button is never disabled, so the operator can always leave the dialog. While the
 * order is still open that button reads "check later" instead of "close": leaving does not call
 * `onCancelOrder`.
 */
function PaymentStage({
  target,
  pending,
  paymentPageOpened,
  creating,
  onCheckStatus,
  onRetryOrder,
  onCancelOrder,
  onClose,
}: StageProps & { pending: PendingBillingCheckout }) {
  const t = useT()
  // The order's own figures go before those of the package. A null `amountMinor` falls back to the
  // package price for the order's payment method. An amount of 0 is not null and is shown as 0;
  // the same holds for the credits, which use `??`.
  const { status, orderNo, amountMinor, currency } = pending
  // 'payment_failed' is not among them although its badge is 'bad': that order can still be
  // checked, and retried or cancelled if it allows this.
  const over = status === 'fulfilled' || status === 'failed'
  // A pause in polling says nothing about the payment, so the code or the page hint stays on the
  // screen in that state too.
  const awaitsPayment = status === 'awaiting_payment' || status === 'polling_paused'
  return (
    <Modal
      className="billing-checkout"
      title={t(
        target.kind === 'subscription'
          ? 'settings.checkout.subscriptionPendingTitle'
          : 'settings.checkout.pendingTitle',
      )}
      hint={t('settings.checkout.pendingHint')}
      onClose={onClose}
      footer={
        <>
          {!over && (
            <Button variant="secondary" disabled={creating} onClick={onCheckStatus}>
              {t('settings.checkout.checkStatus')}
            </Button>
          )}
          {!over && pending.canRetry && (
            <Button variant="secondary" disabled={creating} onClick={onFirstClick(onRetryOrder)}>
              {t('settings.checkout.retry')}
            </Button>
          )}
          {!over && pending.canCancel && (
            <DeliberateButton variant="secondary" disabled={creating} onClick={onCancelOrder}>
              {t('settings.checkout.cancelOrder')}
            </DeliberateButton>
          )}
          <Button variant="secondary" onClick={onFirstClick(onClose)}>
            {t(over ? 'common.close' : 'settings.checkout.checkLater')}
          </Button>
        </>
      }
    >
      <Summary
        name={pending.title || target.label}
        amount={
          amountMinor === null
            ? packageAmountForPayment(target, pending.paymentMethod, t)
            : formatMoneyMinor(amountMinor, currency, t)
        }
        credits={pending.creditDelta ?? target.credits}
      />
      {/* Has the focus, so that a second Enter closes neither the dialog nor the code in it. */}
      <div className="billing-payment" aria-live="polite" tabIndex={-1} data-autofocus>
        {awaitsPayment && <PaymentSurface pending={pending} opened={paymentPageOpened} />}
        <p className="status-badge" data-tone={TONES[status] ?? 'warn'}>
          {t(checkoutStatusKeys[status])}
        </p>
        <small>{t('settings.checkout.orderNumber', { orderNo })}</small>
      </div>
    </Modal>
  )
}

interface PaymentSurfaceProps {
  pending: PendingBillingCheckout
  /** The operator's browser has the page. */
  opened: boolean
}

function PaymentSurface({ pending: { paymentMethod, wxPayQr, status }, opened }: PaymentSurfaceProps) {
  const t = useT()
  // Needs both the method and a code. A 'wxpay' order without a code falls through to the texts
  // for a payment page, and no QR code is drawn.
  const byCode = paymentMethod === 'wxpay' && wxPayQr !== ''
  const Mark = byCode ? QrCode : ExternalLink
  // Counts only when there is no code to scan. With `opened` false the title is the fallback one,
  // since the payment page has not reached the browser.
  const pageTitle = opened ? 'settings.checkout.braintreeTitle' : 'settings.checkout.braintreeFallback'
  return (
    <>
      <h3>
        <Mark aria-hidden />
        {t(byCode ? 'settings.checkout.wxTitle' : pageTitle)}
      </h3>
      {/* Both say that the order is being watched. */}
      {status !== 'polling_paused' && (
        <p>{t(byCode ? 'settings.checkout.wxHint' : 'settings.checkout.braintreeHint')}</p>
      )}
      {byCode && <WeChatQrCode code={wxPayQr} />}
    </>
  )
}

/**
 * Null credits leave the line out, while 0 is a number and is still shown.
 */
function Summary({ name, amount, credits }: { name: string; amount: string; credits: number | null }) {
  const t = useT()
  return (
    <section className="billing-summary" aria-label={t('settings.checkout.packageLabel')}>
      <strong>{name}</strong>
      <p>
        <strong>{amount}</strong>
        {credits !== null && <span>{formatCredits(credits, t)}</span>}
      </p>
    </section>
  )
}
