/*
 * Defines the production store: its collections under one API path, and the actions for orders.
 * The prefill of a new order passes between pages through one hand-over slot. Order actions send a
 * request and then patch the matching row of the loaded list in place, so the list shows the new
 * state without another fetch.
 */
import type {
  ProdBom,
  ProdLine,
  ProdLineTarget,
  ProdOrder,
  ProdOrderReceipt,
  ProdOverhead,
  ProdRequest,
} from '@server/modules/production/record'
import type { AnyRecord, Id } from '@/core/crud'
import { handOver } from '@/core/hand-over'
import { appStore, collection } from '@/core/store'

export type { ProdBom, ProdLine, ProdLineTarget, ProdOrder, ProdOrderReceipt, ProdOverhead, ProdRequest }

/** What the page of a request passes to the form of a new order. */
interface OrderPrefill {
  request_id: number
  items: { item_id: number; quantity: number; item: AnyRecord | null }[]
}

export const useProdStore = appStore(
  'prod',
  'modules/prod',
  {
    overheads: collection<ProdOverhead>(),
    boms: collection<ProdBom>(),
    lines: collection<ProdLine>(),
    line_targets: collection<ProdLineTarget>({ path: '/lines/{line_id}/targets' }),
    orders: collection<ProdOrder>(),
    receipts: collection<ProdOrderReceipt>().named('OrderReceipt', 'OrderReceipts'),
    requests: collection<ProdRequest>(),
  },
  ({ orders, receipts }) => {
    const prefilled = handOver<OrderPrefill, null>(null)
    const listed = (id: Id) => orders.list.data.find(order => order.id === id)
    /** Sends an action for an order, and updates the order in the list. */
    const act = async (id: Id, action: string, body: AnyRecord = {}): Promise<ProdOrder> => {
      const { data } = await orders.send(`/${id}/${action}`, body)
      const row = listed(id)
      // An order that is not in the loaded list is skipped. The caller still gets the server's
      // answer.
      if (row) Object.assign(row, data)
      return data
    }
    return {
      order_form_data: prefilled.slot,
      takeOrder: prefilled.take,
      openOrder: prefilled.open,

      runOrder: (id: Id) => act(id, 'run'),
      async createOrderReceipt(id: Id): Promise<ProdOrderReceipt> {
        const { data } = await orders.send(`/${id}/receipt`, {})
        const row = listed(id)
        // The answer is the receipt, not the order, so the order's row is patched by hand, with
        // the receipt's `created_at` as its finish time.
        if (row) Object.assign(row, { status: 'completed', finished_at: data.created_at })
        return data
      },
      submitOrderQuality: (id: Id, body: { files_ids: Id[] }) => act(id, 'quality/submit', body),
      approveOrderQuality: (id: Id) => act(id, 'quality/approve'),
      // Goes through the receipts collection with nothing but the id, and leaves the rows of the
      // orders alone.
      completeOrderReceipt: (id: Id) => receipts.update({ id }),
    }
  },
)
