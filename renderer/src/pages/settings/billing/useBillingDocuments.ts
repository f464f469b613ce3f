/*
 * Has billing create a document for an order and downloads it from the address found in the
 * answer. The table picks the call and both messages together, so the swapped names are dealt with
 * in one place.
 */
import { api } from '../../../shared/api'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { invoiceDownloadUrl } from './billingPayment'

// What billing calls an invoice is the operator's receipt, and the other way round.
const DOCUMENTS = {
  invoice: {
    create: api.createBillingOrderInvoice,
    done: 'settings.orders.receiptDownloaded',
    missing: 'settings.orders.receiptDownloadUnavailable',
  },
  receipt: {
    create: api.createBillingOrderReceipt,
    done: 'settings.orders.invoiceDownloaded',
    missing: 'settings.orders.invoiceDownloadUnavailable',
  },
} as const

export type BillingDocument = keyof typeof DOCUMENTS

export function useBillingDocuments(action: AsyncAction, reloadSettings: () => void) {
  const t = useT()

  return {
    async downloadBillingOrderDocument(orderNo: string, document: BillingDocument) {
      // The shared action also blocks a second download while anything else runs in it.
      if (!orderNo || action.busy) return
      const { create, done, missing } = DOCUMENTS[document]
      const saved = await action.run(async () => {
        const address = invoiceDownloadUrl(await create(orderNo))
        // Thrown inside the action, so a missing address counts as a failure and the settings are
        // not reloaded.
        if (!address) throw new Error(t(missing))
        await api.downloadUrl(address)
      }, t(done))
      if (saved) reloadSettings()
    },
  }
}
