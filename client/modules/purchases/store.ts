import type { PurchaseTerms } from '@contract/purchases'
import type { Payment } from '@server/modules/payments/record'
import type {
  PmsBounceInvoice,
  PmsInvoice,
  PmsInvoiceItem,
  PmsPurchaseOrder,
  ShortPmsInvoice,
} from '@server/modules/purchases/record'
import type { PmsRequest } from '@server/modules/purchases/requests'
import type { Settlement } from '@server/modules/purchases/tables'
import type { AnyRecord, Id } from '@/core/crud'
import { handOver } from '@/core/hand-over'
import { appStore, collection, type CollectionTools } from '@/core/store'

export type { PmsBounceInvoice, PmsInvoice, PmsInvoiceItem, PmsPurchaseOrder, PmsRequest, Settlement }

/** The type that invoices, orders and returns share. */
export type PmsDocument = PmsBounceInvoice

export type SupplierPayment = Omit<Payment, 'payable'> & { payable: ShortPmsInvoice }

/** What another page passes to the form of a new purchase invoice or order, just before it opens that form. */
export interface PurchaseInvoicePrefill {
  /** Prices are in the currency of the supplier, unless `currency` names another one. */
  items?: (Partial<Omit<PmsInvoiceItem, 'item'>> & { item?: AnyRecord | null })[]
  supplier?: { id: number; name?: string | null; currency?: string | null } | null
  /** The currency of the billed order, if it is not that of the supplier. */
  currency?: string
  /** The part of the order's costs and discount that belongs to these lines, and the extra tax of the order. */
  terms?: PurchaseTerms
  disableItems?: boolean
  disableItemsQty?: boolean
  /** The receiving note for which the invoice is made. */
  reference_id?: Id
  reference_type?: string
  reference_display_id?: string
  /** The request for which the order is made. */
  request_id?: number
}

const byNumber =
  <Row extends AnyRecord>(list: CollectionTools<Row>) =>
  (displayId: Id, params: AnyRecord = {}, forceFetch = false) => {
    // A list of several branches may show the same number more than once.
    const ambiguous = new Set(list.list.data.map(row => row.branch_id)).size > 1
    const asked = { ...params, branched_id: true }
    return list.get(displayId, asked, { forceFetch: forceFetch || ambiguous, idKey: 'display_id' })
  }

const asksToCancel = { alertMessage: 'pms.invoice_cancel_question', alertAction: 'invoices.cancel_document' }

/** Asks the user first. The document stays in the list, marked as canceled. */
const canceling =
  <Row extends AnyRecord>(list: CollectionTools<Row>) =>
  async (id: Id) => {
    await list.destroy(id, true, { crudUpdate: false, ...asksToCancel })
    const row = await list.find(id)
    if (row) Object.assign(row, { canceled: true, canceled_at: new Date().toISOString() })
  }

export const usePmsStore = appStore(
  'payment-management-system',
  'modules/pms',
  {
    invoices: collection<PmsInvoice>(),
    purchase_orders: collection<PmsPurchaseOrder>(),
    bounce_invoices: collection<PmsBounceInvoice>(),
    supplier_payments: collection<SupplierPayment>({ path: '/suppliers/payments' }),
    requests: collection<PmsRequest>(),
  },
  ({ invoices, purchase_orders, bounce_invoices }) => {
    const prefilled = handOver<PurchaseInvoicePrefill, null>(null)
    return {
      invoice_form_data: prefilled.slot,
      takePrefill: prefilled.take,
      openPrefilled: prefilled.open,

      getInvoiceForm: () => invoices.read<{ invoice_id: number }>('/form'),
      getInvoiceBranched: byNumber(invoices),
      deleteInvoice: canceling(invoices),
      createInvoiceSettlement: (id: Id, settlement: Pick<Settlement, 'shipping_cost' | 'other_cost' | 'currency'>) =>
        invoices.at(`/${id}/settlement`).store(settlement),

      getPurchaseOrderForm: () => purchase_orders.read<{ order_id: number }>('/form'),
      getPurchaseOrderBranched: byNumber(purchase_orders),
      deletePurchaseOrder: canceling(purchase_orders),

      getBounceInvoiceForm: () => bounce_invoices.read<{ invoice_id: number }>('/form'),
      getBounceInvoiceBranched: byNumber(bounce_invoices),
      deleteBounceInvoice: canceling(bounce_invoices),
    }
  },
)
