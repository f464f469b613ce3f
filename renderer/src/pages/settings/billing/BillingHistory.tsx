/*
 * Shows the order history as a table with filters, a sort direction and the actions each order
 * allows. The parent keeps the filter; a change travels up as a new filter object, comes back as a
 * prop, and the rows are worked out again from the full list. What an order allows is read from
 * flags on its row, and presses go to the parent's callbacks with the order number. Documents are
 * the exception, since their button does its own work and reports only a finished download.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import type { MouseEvent } from 'react'
import { type TranslationKey, useT } from '../../../shared/i18n'
import { Button, onFirstClick } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { Unavailable } from '../../../shared/kit/Unavailable'
import { BillingDocumentButton } from './BillingDocumentButton'
import { BillingStatusBadge } from './BillingStatusBadge'
import {
  type BillingHistoryFilter,
  type BillingHistoryStatusFilter,
  type BillingHistoryTimeFilter,
  type BillingOrderRow,
  billingHistoryStatusGroup,
  visibleBillingOrderRows,
} from './billingOrderRows'
import type { SettingsBillingViewModel } from './billingViewModel'

export interface BillingOrderActions {
  onOpenOrderDetail: (orderNo: string) => void
  /** Goes on with a payment, or tries it again. */
  onContinuePayment: (orderNo: string) => void
  onCancelOrder: (orderNo: string) => void
  onDownloaded: () => void
}

/**
 * Checked against the filter type, so a status added there without a label here fails to compile.
 * The order of the entries is the order in the select.
 */
const STATUS_OPTIONS = {
  all: 'settings.orders.filter.allStatuses',
  pending: 'settings.orders.filter.pending',
  completed: 'settings.orders.filter.completed',
  expired: 'settings.orders.filter.expired',
  cancelled: 'settings.orders.filter.cancelled',
  failed: 'settings.orders.filter.failed',
} satisfies Record<BillingHistoryStatusFilter, TranslationKey>

/**
 * The keys are the filter's own values. They keep their written order because names such as 7d are
 * not whole numbers, which JavaScript would move to the front.
 */
const TIME_OPTIONS = {
  all: 'settings.orders.filter.allTime',
  '7d': 'settings.orders.filter.last7Days',
  '30d': 'settings.orders.filter.last30Days',
  '90d': 'settings.orders.filter.last90Days',
} satisfies Record<BillingHistoryTimeFilter, TranslationKey>

/**
 * Each name completes a translation key, and the length sets the span of the row that says nothing
 * matched. A new column also needs its cell in BillingHistoryRow, at the same position.
 */
const COLUMNS = ['content', 'credits', 'amount', 'paymentChannel', 'orderTime', 'status', 'action'] as const

interface BillingHistoryProps extends BillingOrderActions {
  viewModel: SettingsBillingViewModel
  filter: BillingHistoryFilter
  onFilter: (filter: BillingHistoryFilter) => void
  onRetry: () => void
}

/**
 * The order callbacks are gathered into actions and passed on to each row unchanged, so a callback
 * added to BillingOrderActions needs no change here.
 */
export function BillingHistory({ viewModel, filter, onFilter, onRetry, ...actions }: BillingHistoryProps) {
  const t = useT()
  // An unavailable list is shown in two ways: a failed read offers a retry, any other reason is
  // just a notice. A list that is available but filtered down to nothing keeps its table and says
  // so in a row.
  const { orders, ordersAvailable, ordersUnavailable } = viewModel.history
  // Measured against the present moment at each render, so the time filter moves along with the
  // clock whenever the page draws again.
  const rows = visibleBillingOrderRows(orders, filter, Date.now())
  const Arrow = filter.newestFirst ? ArrowDown : ArrowUp
  return (
    <section className="panel-card billing-history">
      <div className="billing-history__toolbar">
        <HistoryFilterSelect
          id="billing-history-status-filter"
          label={t('settings.orders.filter.status')}
          value={filter.status}
          options={STATUS_OPTIONS}
          onChange={(status) => onFilter({ ...filter, status })}
        />
        <HistoryFilterSelect
          id="billing-history-time-filter"
          label={t('settings.orders.filter.orderTime')}
          value={filter.time}
          options={TIME_OPTIONS}
          onChange={(time) => onFilter({ ...filter, time })}
        />
        <Button
          variant="secondary"
          icon={<Arrow aria-hidden />}
          onClick={() => onFilter({ ...filter, newestFirst: !filter.newestFirst })}
        >
          {t(filter.newestFirst ? 'settings.orders.filter.sortDesc' : 'settings.orders.filter.sortAsc')}
        </Button>
      </div>
      {ordersAvailable ? (
        <table>
          <thead>
            <tr>
              {COLUMNS.map((column) => (
                <th key={column}>{t(`settings.orders.column.${column}`)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => (
              <BillingHistoryRow key={row.key} row={row} busy={viewModel.busy} {...actions} />
            ))}
            {rows.length === 0 && (
              <tr>
                <td className="billing__empty" colSpan={COLUMNS.length}>
                  {t('settings.orders.filter.noMatch')}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      ) : ordersUnavailable.failed ? (
        <Unavailable text={ordersUnavailable.text} onRetry={onRetry} />
      ) : (
        <Notice>{ordersUnavailable.text}</Notice>
      )}
    </section>
  )
}

/**
 * Value ties the current choice, the keys of the options and the callback together, so a select
 * for statuses cannot report a time range.
 */
interface HistoryFilterSelectProps<Value extends string> {
  id: string
  label: string
  value: Value
  options: Record<Value, TranslationKey>
  onChange: (value: Value) => void
}

/**
 * The options come from the record's keys and the browser hands the choice back as a plain string.
 * The cast to Value holds because nothing but those keys is offered.
 */
function HistoryFilterSelect<Value extends string>({
  id,
  label,
  value,
  options,
  onChange,
}: HistoryFilterSelectProps<Value>) {
  const t = useT()
  return (
    <>
      <label htmlFor={id}>{label}</label>
      <select id={id} value={value} onChange={(event) => onChange(event.currentTarget.value as Value)}>
        {Object.entries<TranslationKey>(options).map(([option, key]) => (
          <option key={option} value={option}>
            {t(key as string)}
          </option>
        ))}
      </select>
    </>
  )
}

interface BillingHistoryRowProps extends BillingOrderActions {
  row: BillingOrderRow
  /**
   * Disables continue, retry and cancel in each row at once. The document buttons do not get it
   * and go by their own state.
   */
  busy: boolean
}

function BillingHistoryRow({
  row,
  busy,
  onOpenOrderDetail,
  onContinuePayment,
  onCancelOrder,
  onDownloaded,
}: BillingHistoryRowProps) {
  const t = useT()
  const { orderNo } = row
  // Continue and retry lead to the same callback and differ in wording, so a row must not show
  // both for one failure. With canContinue and canRetry set and a billing status of
  // payment_failed, the first is filtered out and retry remains.
  const actions = [
    {
      label: t('settings.orders.continuePayment'),
      shown: row.canContinue && row.billingStatus !== 'payment_failed',
      primary: true,
      run: () => onContinuePayment(orderNo),
    },
    {
      label: t('settings.orders.retryPayment'),
      shown: row.canRetry,
      primary: true,
      run: () => onContinuePayment(orderNo),
    },
    { label: t('settings.orders.cancel'), shown: row.canCancel, run: () => onCancelOrder(orderNo) },
  ].filter(({ shown }) => shown)

  // The whole row reacts to the mouse, and clicks on its buttons bubble up to it. Without the
  // check, cancelling an order would open its details as well, and the title button would open
  // them twice.
  function openFromRow(event: MouseEvent) {
    // A press on a button inside means that button.
    if (!(event.target as Element).closest('button')) onOpenOrderDetail(orderNo)
  }

  // Used inside a button when there is an order number, which gives the keyboard a way to the
  // details, and as plain text when there is none.
  const name = (
    <>
      <strong>{row.title}</strong>
      <small>{row.typeLabel}</small>
    </>
  )
  return (
    <tr
      data-openable={Boolean(orderNo)}
      data-refund={row.orderType === 'refund'}
      data-group={billingHistoryStatusGroup(row.rawStatus)}
      onClick={openFromRow}
    >
      <td className="billing-history__content">
        {orderNo ? (
          <button type="button" onClick={() => onOpenOrderDetail(orderNo)}>
            {name}
            <small>{t('settings.orders.orderNumber', { orderNo })}</small>
          </button>
        ) : (
          name
        )}
      </td>
      <td>
        <strong>{row.credits}</strong>
      </td>
      <td>
        <strong>{row.amount}</strong>
      </td>
      <td>{row.paymentChannel}</td>
      <td>{row.paymentTime}</td>
      <td>
        <BillingStatusBadge tone={row.statusTone}>{row.status}</BillingStatusBadge>
      </td>
      <td className="billing-history__actions">
        {actions.map(({ label, primary, run }) => (
          <Button
            key={label}
            variant={primary ? 'primary' : 'secondary'}
            compact
            disabled={busy}
            onClick={onFirstClick(run)}
          >
            {label}
          </Button>
        ))}
        {row.canInvoice && <BillingDocumentButton orderNo={orderNo} document="invoice" onDownloaded={onDownloaded} />}
        {row.canReceipt && <BillingDocumentButton orderNo={orderNo} document="receipt" onDownloaded={onDownloaded} />}
        {actions.length === 0 && !row.canInvoice && !row.canReceipt && t('common.unknown')}
      </td>
    </tr>
  )
}
