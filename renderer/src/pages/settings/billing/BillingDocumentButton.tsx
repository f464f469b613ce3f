/*
 * Creates an order's document, takes the download address out of the answer and hands it to the
 * app to download. The kind of document selects the label, the endpoint and both messages from one
 * table, so these cannot drift apart.
 */
import { api } from '../../../shared/api'
import { useT } from '../../../shared/i18n'
import { Button, onFirstClick } from '../../../shared/kit/Button'
import { useToldAction } from '../../../shared/useToldAction'
import { invoiceDownloadUrl } from './billingPayment'

// What billing calls an invoice is the operator's receipt, and the other way round.
const DOCUMENTS = {
  invoice: {
    label: 'settings.orders.issueInvoice',
    create: api.createBillingOrderInvoice,
    done: 'settings.orders.receiptDownloaded',
    missing: 'settings.orders.receiptDownloadUnavailable',
  },
  receipt: {
    label: 'settings.orders.receipt',
    create: api.createBillingOrderReceipt,
    done: 'settings.orders.invoiceDownloaded',
    missing: 'settings.orders.invoiceDownloadUnavailable',
  },
} as const

interface BillingDocumentButtonProps {
  orderNo: string
  document: keyof typeof DOCUMENTS
  onDownloaded: () => void
}

/** A document may take its time, and holds up neither a purchase nor another document. */
export function BillingDocumentButton({ orderNo, document, onDownloaded }: BillingDocumentButtonProps) {
  const t = useT()
  // Kind and order number both go into the key, as in settings-billing-receipt-A, so two documents
  // of one order are told apart too.
  const action = useToldAction(`settings-billing-${document}-${orderNo}`)
  const { label, create, done, missing } = DOCUMENTS[document]

  async function download() {
    if (action.busy) return
    const saved = await action.run(async () => {
      const address = invoiceDownloadUrl(await create(orderNo))
      // Thrown inside the action, so an answer without an address ends as a failure with this text
      // and the done message is not shown.
      if (!address) throw new Error(t(missing))
      await api.downloadUrl(address)
    }, t(done))
    if (saved) onDownloaded()
  }

  return (
    <Button variant="secondary" compact busy={action.busy} onClick={onFirstClick(download)}>
      {t(label)}
    </Button>
  )
}
