import { modelClass } from '@contract/models'
import { costsForPart, overallTermsForPart, termsForPart } from '@contract/purchases'
import { transactionItemsToInvoiceLines } from '@contract/stock-transactions'
import type { Router } from 'vue-router'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { usePmsStore, type PurchaseInvoicePrefill } from '@/modules/pms/store'
import type { WsmTransaction } from './store'

export const isOfOrder = ({ reference_type, reference_id }: WsmTransaction) =>
  reference_type === modelClass.pmsPurchaseOrder && Boolean(reference_id)

/** Goods that have come, and that no invoice has yet. */
export const isBillable = (note: WsmTransaction) =>
  note.type === 'receiving_note' &&
  note.state === 'completed' &&
  !note.billed &&
  note.reference_type !== modelClass.pmsInvoice &&
  useTenantStore().$hasApps('pms') &&
  useAuthStore().$can('pms_invoices_create')

/** What has come of an order, on the order's terms. */
const orderedLines = async (note: WsmTransaction): Promise<PurchaseInvoicePrefill> => {
  const order = await usePmsStore().getPurchaseOrder(note.reference_id)
  const come = note.items.flatMap(({ transaction: { quantity }, ...item }) => {
    const line = order.items.find(({ item_id }) => Number(item_id) === item.id)
    return line ? { item, line, quantity } : []
  })
  const items = come.map(({ item, line, quantity }) => ({
    ...{ item_id: item.id, item, name: item.name, cost: line.cost },
    ...termsForPart(line, quantity),
  }))
  // The stock is valued with the costs already: an invoice without them would leave them in the books as a gain.
  const terms = { ...costsForPart(order, come), ...overallTermsForPart(order, items) }
  return { items, currency: order.currency, terms }
}

/** Opens the form of the purchase invoice for a receiving note. */
export const billNote = async (router: Router, note: WsmTransaction) => {
  usePmsStore().invoice_form_data = {
    ...(isOfOrder(note) ? await orderedLines(note) : { items: transactionItemsToInvoiceLines(note.items) }),
    ...{ disableItems: true, supplier: note.target },
    ...{ reference_id: note.id, reference_type: modelClass.wsmTransaction, reference_display_id: note.display_id },
  }
  await router.push({ name: 'pms_invoices_create' })
}
