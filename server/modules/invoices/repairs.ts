import { modelClass } from '@contract/models'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { provided } from '../../core/provided'
import { asIds } from '../../core/query'
import { invalid } from '../../core/refusal'
import { filled } from '../../core/texts'
import type { InvoiceLine } from './lines'
import type { InvoiceRow } from './tables'
import { texts } from './texts'

// A repair hands its parts out by notes of its own. The invoice that bills them names the service order, so that they don't
// leave the stock again.

export interface OpenRepair {
  /** The id of the service order. */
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

/** The documents whose notes have moved the parts that a sale bills. */
export const repairsOf = ({ repair_ids }: InvoiceRow) =>
  repair_ids.map(id => ({ type: modelClass.afsServiceRequest, id }))

/**
 * Checks which repairs a sale bills. Who publishes one with the same parts and says nothing about them is asked, unless it
 * bills an order.
 */
export const checkRepairs = async (
  context: Context,
  invoice: InvoiceRow,
  before: InvoiceRow | undefined,
  lines: InvoiceLine[],
) => {
  const { id, customer_id, client_type, target_type, sales_order_id } = invoice
  if (!customer_id || client_type === 'anonymous' || target_type === 'maintenance') return []
  const kept = before?.customer_id === customer_id ? before.repair_ids : []
  // A form that could not load the repairs says nothing about them.
  const named = context.body.repair_ids === null ? kept : asIds(invoice.repair_ids)
  const open = named.length ? await openRepairs()(context, customer_id, id) : []
  if (named.some(repair => !kept.includes(repair) && !open.some(found => found.id === repair)))
    throw invalid({ repair_ids: 'missing_record' })
  const lineFor = ({ goods }: OpenRepair) => lines.find(line => goods.some(({ item_id }) => item_id === line.item_id))
  // Whoever has deleted the lines of a repair does not bill it.
  const repair_ids = named.filter(repair => !open.some(found => found.id === repair && !lineFor(found)))
  const isPublishing = !invoice.is_draft && (!before || before.is_draft)
  if (!isPublishing || sales_order_id || context.body.repair_ids) return repair_ids
  for (const repair of await recentRepairs(context, customer_id, id)) {
    const line = lineFor(repair)
    if (line && !repair_ids.includes(repair.id))
      throw invalid({ repair_ids: filled(texts.handed_out, { number: repair.id, item: line.name }) })
  }
  return repair_ids
}
