import { withRepairs } from '@contract/repair-parts'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { provided } from '../../core/provided'
import { invalid } from '../../core/refusal'
import { filled } from '../../core/texts'
import { quantityOf } from '../stock'
import type { InvoiceLine } from './lines'
import type { InvoiceRow } from './tables'
import { texts } from './texts'

// Lines that bill the parts of a repair. They name its service order and move no goods: the repair has handed the parts out by
// its own notes.

/** Parts that a repair has handed out, that its customer has to pay for, and that no invoice bills. */
export interface PartToBill {
  service_order_id: number
  item_id: number
  quantity: number
  price: number
  handed_out_at: Date
}

/** What one invoice can bill, the newest service order first. */
export const partsToBill =
  provided<(context: Context, customer_id: number, invoice?: number) => Promise<PartToBill[]>>('parts to bill')

type Part = Pick<InvoiceLine, 'service_order_id' | 'item_id' | 'quantity'>

/** Nobody is asked about older parts. Those were billed by a sum, or never. */
const mostDays = 90

export const recentOf = (context: Context, parts: PartToBill[]) => {
  const since = now(context).getTime() - mostDays * 86_400_000
  return parts.filter(({ handed_out_at }) => handed_out_at.getTime() > since)
}

/**
 * Finds the service orders whose parts the lines of a document bill, and refuses more than is left there, or than its `stored`
 * lines bill already.
 */
export const completeRepairs = async (
  context: Context,
  { id, type, target_type, customer_id }: InvoiceRow,
  lines: InvoiceLine[],
  stored: InvoiceLine[],
) => {
  const isSale = type === 'invoices' && target_type === 'sales'
  for (const line of lines) {
    const before = stored.find(other => other.id === line.id && other.item_id === line.item_id)
    if (!isSale) line.service_order_id = null
    else if (line.service_order_id === undefined && before) line.service_order_id = before.service_order_id
  }
  const concerned = lines.some(line => line.service_order_id !== null)
  const parts = concerned && customer_id ? await partsToBill()(context, customer_id, id) : []
  const found = withRepairs(lines, recentOf(context, parts))
  lines.forEach((line, index) => (line.service_order_id = found[index].service_order_id ?? null))
  const quantityIn = (all: Part[], { service_order_id, item_id }: Part) =>
    quantityOf(
      all.filter(part => part.service_order_id === service_order_id),
      item_id!,
    )
  lines.forEach((line, index) => {
    const { service_order_id: number, name: item } = line
    if (!number) return
    const left = Math.max(quantityIn(parts, line), quantityIn(stored, line))
    if (quantityIn(lines, line) > left)
      throw invalid({ [`items.${index}.service_order_id`]: filled(texts.not_handed_out, { number, item, left }) })
  })
}
