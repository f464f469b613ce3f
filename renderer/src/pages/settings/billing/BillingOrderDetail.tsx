/*
 * Shows one order in place of the list, according to the state it is given: loading, failed or
 * ready. The way back is there in each of them and takes the focus when the view appears. Once the
 * state is ready, the card turns it into titled groups of label and value.
 */
import { ArrowLeft } from 'lucide-react'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { Unavailable } from '../../../shared/kit/Unavailable'
import { BillingStatusBadge } from './BillingStatusBadge'
import { buildBillingOrderDetail } from './billingOrderDetailViewModel'
import type { BillingOrderDetailState } from './useBillingOrderDetail'

interface BillingOrderDetailProps {
  state: BillingOrderDetailState
  onBack: () => void
  /**
   * Gets the order number from the state, so the retry asks for the order whose reading failed.
   */
  onRetry: (orderNo: string) => void
}

export function BillingOrderDetail({ state, onBack, onRetry }: BillingOrderDetailProps) {
  const t = useT()
  return (
    <div className="billing-order" aria-live="polite">
      <Button variant="secondary" icon={<ArrowLeft aria-hidden />} autoFocus onClick={onBack}>
        {t('settings.orderDetail.back')}
      </Button>
      {state.status === 'loading' && <Notice>{t('settings.orderDetail.loading')}</Notice>}
      {state.status === 'error' && (
        <Unavailable
          text={state.error || t('settings.orderDetail.unavailable')}
          onRetry={() => onRetry(state.orderNo)}
        />
      )}
      {state.status === 'ready' && <OrderCard state={state} />}
    </div>
  )
}

/**
 * Kept apart from the view around it so that the details are built only from a state that is
 * ready.
 */
function OrderCard({ state }: { state: BillingOrderDetailState }) {
  const t = useT()
  // Titles and labels serve as React keys further down, so titles must differ from each other, and
  // so must the labels within a group.
  const { status, tone, groups } = buildBillingOrderDetail(state, t)
  return (
    <article className="panel-card">
      <header>
        <div>
          <h2>{t('settings.orderDetail.title')}</h2>
          {state.kind === 'order' && <p>{t('settings.orders.orderNumber', { orderNo: state.orderNo })}</p>}
        </div>
        <BillingStatusBadge tone={tone}>{status}</BillingStatusBadge>
      </header>
      {groups.map(({ title, rows }) => (
        <section key={title}>
          <h3>{title}</h3>
          <dl>
            {rows.map(([label, value]) => (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
    </article>
  )
}
