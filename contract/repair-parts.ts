import { exactSum, numberOrZero, sumOf } from './values'

/** Goods that a repair has handed out, that its customer has to pay for, and that no invoice bills. */
interface Part {
  service_order_id: number
  item_id: number
  quantity: number
}

interface Line {
  item_id?: number | null
  quantity?: unknown
  order_line_id?: number | null
  /** Null if the goods come from the stock, and undefined if nobody has said where from. */
  service_order_id?: number | null
}

/** What these lines leave of the parts. */
export const partsLeft = <Given extends Part>(parts: Given[], lines: Line[]) => {
  const billed = new Map<string, number>()
  const keyOf = ({ service_order_id, item_id }: Part | Line) => `${service_order_id} ${item_id}`
  for (const line of lines) billed.set(keyOf(line), exactSum([billed.get(keyOf(line)), line.quantity]))
  return parts.flatMap(part => {
    const taken = Math.min(part.quantity, billed.get(keyOf(part)) ?? 0)
    billed.set(keyOf(part), exactSum([billed.get(keyOf(part)), -taken]))
    return taken < part.quantity ? [{ ...part, quantity: exactSum([part.quantity, -taken]) }] : []
  })
}

/**
 * The lines with the service order that each of them bills. Whoever picks an item that a repair has handed out, and nobody has
 * billed, bills that part, until he says otherwise. Of several repairs, it is the first that has enough of it. The lines of a
 * sales order are sold from the stock.
 */
export const withRepairs = <Given extends Line>(given: Given[], parts: Part[]) => {
  const lines = given.map(line => ({ ...line }))
  for (const line of lines) {
    if (line.service_order_id !== undefined) continue
    const ofItem = line.order_line_id ? [] : parts.filter(part => part.item_id === line.item_id)
    const left = ofItem.length ? partsLeft(ofItem, lines) : []
    const isEnough = ({ service_order_id: repair }: Part) => {
      const own = left.filter(part => part.service_order_id === repair)
      return sumOf(own, 'quantity') >= numberOrZero(line.quantity)
    }
    line.service_order_id = (left.find(isEnough) ?? left[0])?.service_order_id
  }
  return lines
}
