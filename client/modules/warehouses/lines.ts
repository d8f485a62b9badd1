import { exactSum } from '@contract/values'
import dayjs from 'dayjs'
import type { AnyRecord } from '@/core/crud'
import type { PrefilledLine, WsmTransaction, WsmWarehouseItem } from './store'

/** A line in the form of a note. */
export interface NoteLine extends Partial<
  Pick<PrefilledLine, 'source_line_id' | 'quantity_limit' | 'custom_price' | 'expires_at'>
> {
  item: AnyRecord | null
  quantity: number | null
  custom_cost: number | null
  serial_numbers: string[]
  section: AnyRecord | null
  section_id: number | null
  level: string | null
  /** The available stock when the user chose the item. */
  available?: number
}

export const newLine = (given?: Partial<NoteLine>): NoteLine => ({
  item: null,
  quantity: 1,
  custom_cost: null,
  serial_numbers: [],
  expires_at: null,
  section: null,
  section_id: null,
  level: null,
  ...given,
})

export const storedLine = ({ transaction, ...item }: WsmTransaction['items'][number]): NoteLine => {
  const { quantity, custom_cost, oct_price, serial_numbers, expires_at, section, section_id, level } = transaction
  return {
    source_line_id: transaction.source_line_id,
    item,
    quantity,
    custom_cost,
    custom_price: oct_price,
    serial_numbers,
    expires_at,
    section,
    section_id,
    level,
  }
}

export const sentLine = (line: NoteLine, withCost: boolean) => ({
  id: line.item?.id,
  source_line_id: line.source_line_id,
  name: line.item?.name,
  quantity: line.quantity,
  custom_cost: withCost ? line.custom_cost : null,
  serial_numbers: line.serial_numbers,
  expires_at: line.expires_at ? dayjs(line.expires_at).format('YYYY-MM-DD') : null,
  section_id: line.section_id,
  level: line.level,
})

export const availableStock = ({ stock, holding_stock }: Partial<WsmWarehouseItem> = {}) =>
  exactSum([stock ?? 0, -(holding_stock ?? 0)])

/** The fields of a line that come from the chosen goods in the warehouse. */
export const pickedFromShelf = (row?: WsmWarehouseItem): Partial<NoteLine> => ({
  expires_at: row?.expires_at ?? null,
  section: row?.section ?? null,
  level: row?.level ?? null,
  available: row && availableStock(row),
  serial_numbers: row?.serial_numbers.map(({ serial_number }) => serial_number) ?? [],
})

/**
 * The largest quantity of a line: not more than the related note has moved of this item, and not more than is open in
 * the document.
 */
export const ceilingOf = ({ item, quantity_limit }: NoteLine, related?: Pick<WsmTransaction, 'items'> | null) => {
  const moved = related?.items.filter(({ id }) => id === item?.id).map(({ transaction }) => transaction.quantity) ?? []
  const most = Math.min(moved.length ? exactSum(moved) : Infinity, quantity_limit ?? Infinity)
  return most === Infinity ? undefined : Math.max(0, most)
}

export const hasFittingSerials = ({ serial_numbers: { length }, quantity }: NoteLine) => !length || length === quantity

/** The lines of a return: what has not been returned of the note yet. */
export const returnableLines = ({ items }: Pick<WsmTransaction, 'items'>) =>
  items.flatMap(entry => {
    const { quantity, bounced_quantity, serial_numbers } = entry.transaction
    const open = exactSum([quantity, -bounced_quantity])
    const { item, expires_at } = storedLine(entry)
    const numbers = bounced_quantity ? [] : [...serial_numbers]
    return open > 0 ? [newLine({ item, expires_at, quantity: open, serial_numbers: numbers })] : []
  })
