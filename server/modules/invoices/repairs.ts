import { billParts } from '@contract/repair-parts'
import type { Context } from '../../core/context'
import { provided } from '../../core/provided'
import { invalid } from '../../core/refusal'
import { filled } from '../../core/texts'
import { quantityOf } from '../stock'
import { unplaced, type InvoiceLine } from './lines'
import type { InvoiceRow } from './tables'
import { texts } from './texts'

// A repair hands its parts out by notes of its own. A line of an invoice that bills them names the service order, and moves no
// goods.

/** Parts that a repair has handed out, that its customer has to pay for, and that no invoice bills. */
export interface PartToBill {
  service_order_id: number
  item_id: number
  quantity: number
  price: number
}

/** What one invoice can bill, the newest service order first. */
export const partsToBill =
  provided<(context: Context, customer_id: number, invoice?: number) => Promise<PartToBill[]>>('parts to bill')

type Part = Pick<InvoiceLine, 'service_order_id' | 'item_id' | 'quantity'>

/**
 * Finds out which service orders the lines of a document bill, where nobody has said so, and checks that they bill no more
 * than is left, or than its `stored` lines bill already.
 */
export const placeRepairs = async (
  context: Context,
  { id, type, target_type, customer_id }: InvoiceRow,
  lines: InvoiceLine[],
  stored: InvoiceLine[],
) => {
  const isSale = type === 'invoices' && target_type === 'sales'
  const kept = new Set(stored.map(line => `${line.id} ${line.item_id}`))
  for (const line of lines)
    if (!isSale) line.service_order_id = null
    else if (unplaced.has(line) && !kept.has(`${line.id} ${line.item_id}`)) line.service_order_id = undefined!
  const concerned = lines.some(line => line.service_order_id !== null)
  const parts = concerned && customer_id ? await partsToBill()(context, customer_id, id) : []
  billParts(lines, parts)
  const quantityIn = (all: Part[], { service_order_id, item_id }: Part) =>
    quantityOf(
      all.filter(part => part.service_order_id === service_order_id),
      item_id!,
    )
  lines.forEach((line, index) => {
    const { service_order_id: number = null, name: item } = line
    line.service_order_id = number
    if (!number) return
    const left = Math.max(quantityIn(parts, line), quantityIn(stored, line))
    if (quantityIn(lines, line) > left)
      throw invalid({ [`items.${index}.service_order_id`]: filled(texts.not_handed_out, { number, item, left }) })
  })
}
