// Works out quantities and values of stock without a database. Quantities are in thousandths and values in the smallest
// unit of the currency, so that all sums are exact.

/** Goods with the same expiry date, or without one. */
export interface Lot {
  expires_at: string | null
  quantity: number
  /** The units with serial numbers, the oldest first. */
  serials: string[]
}

/** The stock of one item in one warehouse. */
interface Shelf {
  value: number
  lots: Lot[]
}

/** An amount for a quantity. It is an average that has not been rounded yet. */
export interface Worth {
  value: number
  quantity: number
}

/** The stock of one item in all warehouses. */
export interface ItemStock {
  shelves: Map<number, Shelf>
  /** Its latest movement. It provides the average while nothing is in stock. */
  last?: Worth
}

export interface Movement extends Lot {
  warehouse_id: number
  value: number
}

interface Wanted {
  quantity: number
  expires_at: string | null
  serials: string[]
}

export class StockFault extends Error {
  constructor(
    readonly kind: 'short' | 'serial_absent' | 'serial_present',
    readonly detail: { available?: number; serial?: string },
  ) {
    super(kind)
  }
}

export const unit = 1000

export const thousandths = (quantity: number) => Math.round(quantity * unit)

const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

const quantityOn = ({ lots }: Shelf) => sum(lots.map(lot => lot.quantity))

/** The value of a quantity at an average cost, rounded half up. */
export const valueAt = (worth: Worth, quantity: number) => {
  const [product, whole] = [BigInt(worth.value) * BigInt(quantity), BigInt(worth.quantity)]
  return Number((2n * product + whole) / (2n * whole))
}

const worthOf = (shelves: Shelf[]): Worth | undefined => {
  const quantity = sum(shelves.map(quantityOn))
  return quantity ? { quantity, value: sum(shelves.map(shelf => shelf.value)) } : undefined
}

export const shelfOf = ({ shelves }: ItemStock, warehouse_id: number) => {
  if (!shelves.has(warehouse_id)) shelves.set(warehouse_id, { value: 0, lots: [] })
  return shelves.get(warehouse_id)!
}

export const lotOf = ({ lots }: Shelf, expires_at: string | null) => {
  const found = lots.find(lot => lot.expires_at === expires_at)
  return found ?? lots[lots.push({ expires_at, quantity: 0, serials: [] }) - 1]
}

/** The average of all warehouses. When nothing is in stock, the last average stays. */
export const averageOf = (stock: ItemStock) => worthOf([...stock.shelves.values()]) ?? stock.last

export const averageIn = (stock: ItemStock, warehouse_id: number) =>
  worthOf([shelfOf(stock, warehouse_id)]) ?? averageOf(stock)

/** Adds goods to a shelf. */
export const receive = (stock: ItemStock, movement: Movement): Movement => {
  const present = new Set([...stock.shelves.values()].flatMap(({ lots }) => lots.flatMap(lot => lot.serials)))
  const serial = movement.serials.find(number => present.has(number))
  if (serial !== undefined) throw new StockFault('serial_present', { serial })

  const shelf = shelfOf(stock, movement.warehouse_id)
  const lot = lotOf(shelf, movement.expires_at)
  lot.quantity += movement.quantity
  lot.serials.push(...movement.serials)
  shelf.value += movement.value
  stock.last = movement
  return movement
}

const lastDay = (lot: Lot) => lot.expires_at ?? '9999-12-31'
const earliestFirst = (a: Lot, b: Lot) => lastDay(a).localeCompare(lastDay(b))

/** The units with these serial numbers, wherever they are on the shelf. */
export const pickNumbered = (lots: Lot[], serials: string[]): Lot[] => {
  const serial = serials.find(number => !lots.some(lot => lot.serials.includes(number)))
  if (serial !== undefined) throw new StockFault('serial_absent', { serial })
  return lots
    .map(lot => ({ ...lot, serials: serials.filter(number => lot.serials.includes(number)) }))
    .map(lot => ({ ...lot, quantity: lot.serials.length * unit }))
}

/** Goods that expire first are taken first. Among these, units without a number come before the oldest numbers. */
export const pickAny = (lots: Lot[], quantity: number): Lot[] => {
  let open = quantity
  const picked = lots.map(lot => {
    const unnumbered = lot.quantity - lot.serials.length * unit
    // A unit with a serial number cannot be taken in parts.
    const serials = lot.serials.slice(
      0,
      Math.max(0, Math.min(Math.ceil((open - unnumbered) / unit), Math.floor(open / unit))),
    )
    const taken = serials.length * unit + Math.min(unnumbered, open - serials.length * unit)
    open -= taken
    return { ...lot, serials, quantity: taken }
  })
  if (open) throw new StockFault('short', { available: quantity - open })
  return picked
}

/** Takes the same goods as before, as far as they are still there, and others for the rest. */
const pickAgain = (lots: Lot[], quantity: number, former: Lot[]): Lot[] => {
  const anew = pickAny(lots, quantity)
  if (!former.length) return anew
  let open = quantity
  const again = lots.map(lot => {
    const own = former.filter(({ expires_at }) => expires_at === lot.expires_at)
    const serials = own
      .flatMap(part => part.serials)
      .filter(serial => lot.serials.includes(serial))
      .slice(0, Math.floor(open / unit))
    const unnumbered = Math.min(
      sum(own.map(part => part.quantity - part.serials.length * unit)),
      lot.quantity - lot.serials.length * unit,
      open - serials.length * unit,
    )
    const taken = serials.length * unit + Math.max(0, unnumbered)
    open -= taken
    return { ...lot, serials, quantity: taken }
  })
  if (!open) return again
  const others = lots.map((lot, at) => ({
    ...lot,
    quantity: lot.quantity - again[at].quantity,
    serials: lot.serials.filter(serial => !again[at].serials.includes(serial)),
  }))
  try {
    return pickAny(others, open).map((part, at) => ({
      ...part,
      quantity: part.quantity + again[at].quantity,
      serials: [...again[at].serials, ...part.serials],
    }))
  } catch {
    // Only half a piece with a serial number would be left.
    return anew
  }
}

/** What is left of these goods after some parts of them. The parts of a movement that leaves are below zero. */
export const withoutPicked = (goods: Lot[], parts: Lot[]): Lot[] => {
  const left = goods.map(lot => ({ ...lot }))
  for (const part of parts) {
    let open = Math.abs(part.quantity)
    for (const lot of left.filter(({ expires_at }) => expires_at === part.expires_at)) {
      const taken = Math.min(open, lot.quantity)
      lot.quantity -= taken
      lot.serials = lot.serials.filter(serial => !part.serials.includes(serial))
      open -= taken
    }
  }
  return left
}

/**
 * Takes goods from a shelf at their average cost. The last unit takes the whole remaining value. `former` is what was taken
 * when this was last worked out: somebody has it in his hands by now.
 */
export const issue = (stock: ItemStock, warehouse_id: number, wanted: Wanted, former: Lot[] = []): Movement[] => {
  const shelf = shelfOf(stock, warehouse_id)
  const lots = shelf.lots.toSorted(earliestFirst)
  const picked = wanted.serials.length
    ? pickNumbered(lots, wanted.serials)
    : pickAgain(
        wanted.expires_at ? lots.filter(lot => lot.expires_at === wanted.expires_at) : lots,
        wanted.quantity,
        former,
      )

  return picked
    .filter(part => part.quantity)
    .map(part => {
      const value = valueAt(worthOf([shelf])!, part.quantity)
      const lot = lotOf(shelf, part.expires_at)
      lot.quantity -= part.quantity
      lot.serials = lot.serials.filter(number => !part.serials.includes(number))
      shelf.value -= value
      stock.last = { value, quantity: part.quantity }
      return { ...part, warehouse_id, quantity: -part.quantity, value: -value }
    })
}

/** The goods that have left one warehouse, as they arrive in another. */
export const arriving = (left: Movement, warehouse_id: number): Movement => ({
  ...left,
  warehouse_id,
  quantity: -left.quantity,
  value: -left.value,
})
