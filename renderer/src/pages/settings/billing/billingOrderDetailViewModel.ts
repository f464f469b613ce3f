/*
 * Builds what the detail page of one order shows: a status text, a tone and groups of label and
 * value pairs. The kind decides the layout, with two groups for a redemption and a third one about
 * payment otherwise. Amounts and credits come from the same functions as the list rows, so both
 * places agree on signs and currency.
 */
import type { Translator } from '../../../shared/i18n'
import { str } from '../../../shared/records/settingsRecord'
import { settingsDateTimeText } from '../data/settingsAccount'
import { formatSignedCredits } from './billingAmounts'
import {
  billingOrderDisplayStatus,
  billingOrderNameFallback,
  billingOrderPackageName,
  billingOrderStatusLabel,
  billingOrderTypeLabel,
  isGranted,
  isRefund,
} from './billingOrder'
import { type BillingOrderTone, orderAmount, orderCredits } from './billingOrderRows'
import { billingPaymentChannelLabel } from './billingPayment'
import type { BillingOrderDetailState } from './useBillingOrderDetail'

/**
 * These tones belong to the detail page alone: a refunded order is a warning here, while
 * orderStatusTone makes it an error in the list.
 */
const TONES: [BillingOrderTone, string[]][] = [
  ['success', ['fulfilled', 'granted', 'completed']],
  ['pending', ['paid', 'fulfilling', 'created', 'pending_payment', 'review']],
  ['warning', ['refunded', 'partially_refunded']],
  ['error', ['payment_failed', 'fulfillment_failed', 'closed']],
]

const FULFILLED = ['fulfilled_at', 'fulfilledAt', 'granted_at', 'grantedAt']

export function buildBillingOrderDetail(
  { kind, order }: Pick<BillingOrderDetailState, 'kind' | 'order'>,
  t: Translator,
) {
  // The first key with text wins, so a blank fulfilled_at gives way to granted_at.
  const value = (...keys: string[]) => keys.map((key) => str(order[key], '')).find(Boolean)
  const time = (...keys: string[]) => settingsDateTimeText(value(...keys), t('common.unknown'))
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
  const refunded = t('settings.orderDetail.refundTime')
  // A redemption also takes its credits from amount or credits. Its fulfillment time falls back to
  // the creation time only for a granted order, which came into being with its credits; a top-up
  // that has only created_at shows the unknown text instead.
  const groups =
    kind === 'redemption'
      ? [
          information,
          {
            title: t('settings.orderDetail.credits'),
            // Billing may have no detail of a refund or an order either.
            rows: isRefund(order)
              ? [
                  [credits, orderCredits(order, t)],
                  [refunded, time('refunded_at', 'refundedAt', 'completed_at', 'completedAt')],
                ]
              : [
                  [credits, formatSignedCredits(value('credit_delta', 'creditDelta', 'amount', 'credits'), '+', t)],
                  [fulfilled, time(...FULFILLED, ...(isGranted(order) ? ['created_at', 'createdAt'] : []))],
                ],
          },
        ]
      : [
          information,
          {
            title: t('settings.orderDetail.credits'),
            rows: [
              [t('settings.orderDetail.paymentAmount'), orderAmount(order, t)],
              [credits, orderCredits(order, t)],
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
              [refunded, time('refunded_at', 'refundedAt')],
            ],
          },
        ]
  // The display status keeps the case it came in, hence the lowering. A status in none of the
  // lists is neutral.
  const tone = TONES.find(([, statuses]) => statuses.includes(displayStatus.toLowerCase()))?.[0] ?? 'neutral'
  return { status, tone, groups }
}
