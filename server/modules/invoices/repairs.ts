import { modelClass } from '@contract/models'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { provided } from '../../core/provided'
import { invalid } from '../../core/refusal'
import { filled } from '../../core/texts'
import type { InvoiceLine } from './lines'
import type { InvoiceRow } from './tables'
import { texts } from './texts'

// A repair hands its parts out by notes of its own. The invoice that bills them names the repair, so that they don't leave
// the stock again.

export interface OpenRepair {
  id: number
  created_at: Date
  /** What it has handed out and the customer has to pay for. */
  goods: { item_id: number; quantity: number; price: number }[]
}

/** The repairs of a customer whose parts no other invoice bills, the newest first. */
export const openRepairs =
  provided<(context: Context, customer_id: number, invoice?: number) => Promise<OpenRepair[]>>('repairs to bill')

/** Nobody is asked about older repairs. Those were billed by a sum, or never. */
const mostDays = 90

export const recentRepairs = async (context: Context, customer_id: number, invoice?: number) => {
  const since = now(context).getTime() - mostDays * 86_400_000
  return (await openRepairs()(context, customer_id, invoice)).filter(({ created_at }) => created_at.getTime() > since)
}

/** The notes that have moved the parts of the repair that a sale bills. */
export const repairOf = ({ target_type, service_order_id }: InvoiceRow) =>
  target_type === 'sales' && service_order_id ? [{ type: modelClass.afsServiceRequest, id: service_order_id }] : []

/** Checks which repair a sale bills. Who publishes one with the same parts and says nothing about it is asked. */
export const checkRepair = async (
  context: Context,
  invoice: InvoiceRow,
  before: InvoiceRow | undefined,
  lines: InvoiceLine[],
) => {
  const { id, customer_id, client_type, target_type, service_order_id } = invoice
  if (!customer_id || client_type === 'anonymous' || target_type === 'maintenance') return null
  if (service_order_id) {
    const isKept = before?.service_order_id === service_order_id && before.customer_id === customer_id
    if (!isKept && !(await openRepairs()(context, customer_id, id)).some(repair => repair.id === service_order_id))
      throw invalid({ service_order_id: 'missing_record' })
    return service_order_id
  }
  const isPublishing = !invoice.is_draft && (!before || before.is_draft)
  if (!isPublishing || context.body.service_order_id !== undefined) return null
  for (const { id: number, goods } of await recentRepairs(context, customer_id, id)) {
    const line = lines.find(({ item_id }) => goods.some(good => good.item_id === item_id))
    if (line) throw invalid({ service_order_id: filled(texts.handed_out, { number, item: line.name }) })
  }
  return null
}
