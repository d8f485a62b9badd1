import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { provided } from '../../core/provided'
import { invalid } from '../../core/refusal'
import { filled, type Words } from '../../core/texts'
import { quantityOf } from '../stock'
import type { InvoiceLine } from './lines'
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
 * Checks which service orders the lines of a document bill: no more than is left, or than its `stored` lines bill already. A
 * new line that says nothing is refused if it may mean parts that a repair has handed out lately.
 */
export const checkRepairs = async (
  context: Context,
  { id, type, target_type, customer_id }: InvoiceRow,
  lines: InvoiceLine[],
  stored: InvoiceLine[],
) => {
  const isSale = type === 'invoices' && target_type === 'sales'
  if (!isSale) for (const line of lines) line.service_order_id = null
  const concerned = lines.some(line => line.service_order_id !== null)
  const parts = concerned && customer_id ? await partsToBill()(context, customer_id, id) : []
  const quantityIn = (all: Part[], { service_order_id, item_id }: Part) =>
    quantityOf(
      all.filter(part => part.service_order_id === service_order_id),
      item_id!,
    )
  lines.forEach((line, index) => {
    const { service_order_id: number, item_id, name: item } = line
    const refuse = (text: Words) => {
      throw invalid({ [`items.${index}.service_order_id`]: text })
    }
    if (number) {
      const left = Math.max(quantityIn(parts, line), quantityIn(stored, line))
      if (quantityIn(lines, line) > left) refuse(filled(texts.not_handed_out, { number, item, left }))
    } else if (number === undefined && !line.order_line_id) {
      const meant = recentOf(context, parts).find(
        part => part.item_id === item_id && quantityIn(parts, part) > quantityIn(lines, part),
      )
      if (meant) refuse(filled(texts.handed_out, { number: meant.service_order_id, item }))
    }
  })
}
