import { branchNumber } from '@contract/branch-number'
import { modelClass } from '@contract/models'
import { invoiceForPart } from '@contract/purchases'
import { transactionItemsToInvoiceLines } from '@contract/stock-transactions'
import type { Router } from 'vue-router'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { usePmsStore, type PurchaseInvoicePrefill } from '@/modules/purchases/store'
import type { WsmTransaction } from './store'

export const isOfOrder = ({ reference_type, reference_id }: WsmTransaction) =>
  reference_type === modelClass.pmsPurchaseOrder && Boolean(reference_id)

/** Whether the goods of a note have arrived but are not on an invoice yet. */
export const isBillable = (note: WsmTransaction) =>
  note.type === 'receiving_note' &&
  note.state === 'completed' &&
  !note.billed &&
  note.reference_type !== modelClass.pmsInvoice &&
  useTenantStore().$hasApps('pms') &&
  useAuthStore().$can('pms_invoices_create')

/**
 * The arrived goods at the terms of their order. The costs of the order are included, since the value of the stock
 * already contains them.
 */
const orderedLines = async (note: WsmTransaction): Promise<PurchaseInvoicePrefill> => {
  const order = await usePmsStore().getPurchaseOrder(note.reference_id, {}, true)
  const goods = note.items.map(({ id, transaction: { quantity, source_line_id } }) => ({
    item_id: id,
    quantity,
    source_line_id,
  }))
  const { items, terms } = invoiceForPart(order, goods)
  return {
    items: items.map(({ line, terms: own }) => {
      const item = note.items.find(({ id }) => id === line.item_id)!
      return { ...own, item, item_id: item.id, name: item.name, cost: line.cost }
    }),
    currency: order.currency,
    terms,
  }
}

/** The first values of the invoice for a receiving note. */
export const invoiceForNote = async (note: WsmTransaction): Promise<PurchaseInvoicePrefill> => ({
  ...(isOfOrder(note) ? await orderedLines(note) : { items: transactionItemsToInvoiceLines(note.items) }),
  supplier: note.supplier_id ? (note.target as PurchaseInvoicePrefill['supplier']) : undefined,
  reference_id: note.id,
  reference_type: modelClass.wsmTransaction,
  reference_display_id: branchNumber(note),
})

/** Opens the form of the invoice for a note. */
export const billNote = async (router: Router, note: WsmTransaction) => {
  const prefill = { ...(await invoiceForNote(note)), disableItems: true }
  await usePmsStore().openPrefilled(router, prefill, { name: 'pms_invoices_create' })
}
