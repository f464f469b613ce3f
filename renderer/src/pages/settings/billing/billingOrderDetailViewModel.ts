import type { Translator } from '../../../shared/i18n'
import type { JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'
import { formatSignedCredits } from './billingAmounts'
import {
  billingOrderDisplayStatus,
  billingOrderNameFallback,
  billingOrderPackageName,
  billingOrderStatusLabel,
  billingOrderTypeLabel,
  billingPaymentAmount,
} from './billingOrder'
import type { BillingOrderTone } from './billingOrderRows'
import { billingPaymentChannelLabel } from './billingPayment'
import type { BillingOrderDetailState } from './useBillingOrderDetail'

const TONES: [BillingOrderTone, string[]][] = [
  ['success', ['fulfilled', 'granted', 'completed']],
  ['pending', ['paid', 'fulfilling', 'created', 'pending_payment', 'review']],
  ['warning', ['refunded', 'partially_refunded']],
  ['error', ['payment_failed', 'fulfillment_failed', 'closed']],
]

export function buildBillingOrderDetail(
  { kind, order }: Pick<BillingOrderDetailState, 'kind' | 'order'>,
  t: Translator,
) {
  const value = (...keys: string[]) => keys.map((key) => str(order[key], '')).find(Boolean)
  const time = (...keys: string[]) => dateText(value(...keys), t)
  const displayStatus = billingOrderDisplayStatus(order)
  const status = billingOrderStatusLabel(displayStatus, t)
  const information = {
    title: t('settings.orderDetail.orderInfo'),
    rows: [
      [t('settings.orderDetail.orderType'), billingOrderTypeLabel(order, t)],
      [t('settings.orderDetail.package'), billingOrderPackageName(order, billingOrderNameFallback(order, t))],
      [t('settings.orderDetail.status'), status],
    ],
  }
  const credits = t('settings.orderDetail.creditDelta')
  const fulfilled = t('settings.orderDetail.fulfillmentTime')
  const groups =
    kind === 'redemption'
      ? [
          information,
          {
            title: t('settings.orderDetail.credits'),
            rows: [
              [credits, formatSignedCredits(value('credit_delta', 'creditDelta', 'amount', 'credits'), '+', t)],
              [fulfilled, time('fulfilled_at', 'fulfilledAt', 'granted_at', 'grantedAt', 'created_at', 'createdAt')],
            ],
          },
        ]
      : [
          information,
          {
            title: t('settings.orderDetail.credits'),
            rows: [
              [t('settings.orderDetail.paymentAmount'), moneyText(order, t)],
              [credits, formatSignedCredits(value('credit_delta', 'creditDelta'), '+', t)],
            ],
          },
          {
            title: t('settings.orderDetail.payment'),
            rows: [
              [
                t('settings.orderDetail.paymentChannel'),
                billingPaymentChannelLabel(order.payment_method ?? order.paymentMethod, t),
              ],
              [t('settings.orderDetail.orderTime'), time('created_at', 'createdAt')],
              [fulfilled, time('fulfilled_at', 'fulfilledAt')],
              [t('settings.orderDetail.refundTime'), time('refunded_at', 'refundedAt')],
            ],
          },
        ]
  const tone = TONES.find(([, statuses]) => statuses.includes(displayStatus.toLowerCase()))?.[0] ?? 'neutral'
  return { status, tone, groups }
}

function moneyText(order: JsonObject, t: Translator): string {
  const { minor, currency } = billingPaymentAmount(order)
  if (minor === null || !currency) return t('common.unknown')
  return (minor / 100).toLocaleString(undefined, { style: 'currency', currency })
}

function dateText(value: string | undefined, t: Translator): string {
  const time = new Date(value ?? '')
  if (Number.isNaN(time.getTime())) return t('common.unknown')
  return time.toLocaleString(undefined, { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' })
}
