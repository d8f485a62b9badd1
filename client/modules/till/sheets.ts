import { posLineAmounts, type PosEntry } from '@contract/till'
import type { Customer } from '@server/modules/customers/record'
import type { Item } from '@server/modules/items/record'
import { randomId } from '@/core/helpers/random'

/** A line of a cart, with the fields that are sent to the server. */
export interface PosOrderLine extends PosEntry {
  name: string
  sku?: string | null
  item_id: number
  item: Item
  amount: number
  tax_value: number
  tax_amount: number
  discount_amount: number
  notes?: string
}

/** An open sale. There can be several, so that one customer can go on choosing while the next one pays. */
export interface PosSheet {
  /** Sent with the order. If the answer was lost and the user confirms again, the server does not sell twice. */
  key: string
  products: PosOrderLine[]
  customer?: Customer
}

interface OpenSheets {
  /** The numbers from 1 to the number of open sheets. */
  sheetTabs: number[]
  selectedSheet: number
  sheets: Record<number, PosSheet>
}

export const mostSheets = 10

export const emptySheet = (): PosSheet => ({ key: randomId(), products: [] })

export const openSheets = (): OpenSheets => ({ sheetTabs: [1], selectedSheet: 1, sheets: { 1: emptySheet() } })

export const selectSheet = (open: OpenSheets, number: number) => {
  if (number >= 1 && number <= Math.min(mostSheets, open.sheetTabs.length)) open.selectedSheet = number
}

export const addSheet = (open: OpenSheets) => {
  const number = open.sheetTabs.length + 1
  if (number > mostSheets) return
  open.sheets[number] = emptySheet()
  open.sheetTabs.push(number)
  selectSheet(open, number)
}

/** Closes the selected sheet. The later ones get new numbers. If it was the only one, an empty sheet is left. */
export const closeSheet = (open: OpenSheets) => {
  const { sheetTabs, selectedSheet, sheets } = open
  const left = sheetTabs.filter(tab => tab !== selectedSheet).map(tab => sheets[tab])
  if (!left.length) left.push(emptySheet())
  open.sheets = Object.fromEntries(left.map((sheet, place) => [place + 1, sheet]))
  open.sheetTabs = left.map((_, place) => place + 1)
  open.selectedSheet = Math.min(selectedSheet, left.length)
}

export const changeLine = (line: PosOrderLine, entered: Partial<PosEntry>) => {
  Object.assign(line, entered)
  Object.assign(line, posLineAmounts(line))
}

/** Adds an item at the top of the cart. If the item is already there, its quantity grows by one. */
export const addItem = ({ products }: PosSheet, item: Item) => {
  const known = products.find(line => Number(line.item_id) === Number(item.id))
  if (known) return changeLine(known, { quantity: known.quantity + 1 })
  const { id: item_id, name, code: sku, price } = item
  const entry = { price, quantity: 1, discount_type: 'none', discount_value: 0 } as const
  products.unshift({
    name,
    sku,
    item_id,
    item,
    ...entry,
    ...posLineAmounts(entry),
    tax_value: 0,
    tax_amount: 0,
  })
}
