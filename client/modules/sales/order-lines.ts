import { appRegistry } from '@contract/apps'
import { priceFor, type RatedTerms } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import type { LineEntry, OrderTerms } from '@contract/sales-orders'
import { numberOrZero, readNumber } from '@contract/values'
import type { AnyRecord, Id } from '@/core/crud'
import { randomId } from '@/core/helpers/random'
import type { Item } from '@/core/stores/shared-resources'
import { useTenantStore } from '@/core/stores/tenant'
import { proposePrice } from '@/modules/items/catalog-prices'

/** A line in the form. A new line has a string as its id. */
export interface OrderLine extends LineEntry, AnyRecord {
  id: Id
  name?: string | null
  description?: string | null
  itemizable_type?: string | null
  itemizable_id?: number | null
  itemizable?: (AnyRecord & { id: number; price: number }) | null
  unit_capacity?: number | null
  currency_unit_amount?: number | null
}

/** The terms of the order, and the default discount and tax of a new line. */
export type LineDefaults = OrderTerms & Pick<LineEntry, 'discount_value' | 'tax_value'>

const noPacks = { unit_capacity: 0, unit_amount: 0, currency_unit_amount: 0 }

export const newLine = ({ discount_value, tax_value }: Partial<LineDefaults> = {}): OrderLine => ({
  id: randomId(),
  itemizable_type: modelClass.item,
  discount_value: discount_value ?? 0,
  tax_value: tax_value ?? 0,
  ...noPacks,
})

export const isOfCatalog = (line: OrderLine) => line.itemizable_type === modelClass.item

export const applyItemToSalesOrderLine = (
  line: OrderLine,
  item: Item,
  order: RatedTerms,
  category_id?: number | null,
) => {
  const isStocked = useTenantStore().$hasAnyApp(appRegistry.WSM.key, appRegistry.Pms.key)
  proposePrice(line, 'currency_price', priceFor(item, category_id), order)
  return Object.assign(line, noPacks, {
    itemizable: item,
    itemizable_id: item.id,
    itemizable_type: modelClass.item,
    name: item.name,
    description: item.description,
    quantity: line.quantity || 1,
    tax_included: false,
    // In the company's currency. The rate of the order is applied later.
    currency_cost: (isStocked ? item.avg_cost : item.cost) ?? 0,
    currency_rate: 1,
  })
}

/** Lets the line sell a record that is not a catalog item, for example a unit of real estate. */
export const applyRecordToSalesOrderLine = (line: OrderLine, record: AnyRecord, name: string, order: RatedTerms) => {
  proposePrice(line, 'currency_price', record.price ?? 0, order)
  return Object.assign(line, noPacks, {
    // The stored quantity counts only if the line still sells the same record.
    original_quantity: line.itemizable_id === record.id ? line.original_quantity : 0,
    itemizable: record,
    itemizable_id: record.id,
    name,
    quantity: line.quantity || 1,
    tax_included: false,
    currency_cost: 0,
  })
}

export const followPacks = (line: OrderLine) => {
  const [packs, capacity] = [line.currency_unit_amount, line.unit_capacity].map(numberOrZero)
  line.unit_amount = packs
  if (packs > 0 && capacity > 0) line.quantity = packs * capacity
}

/** The fields that the user enters. The server computes the others. */
export const sentLine = (line: OrderLine) => ({
  id: line.id,
  itemizable_type: line.itemizable_type,
  itemizable_id: line.itemizable_id,
  name: line.name,
  description: line.description,
  quantity: line.quantity,
  tax_included: line.tax_included,
  currency_price: line.currency_price,
  currency_cost: line.currency_cost,
  discount_value: line.discount_value,
  tax_value: line.tax_value,
  unit_capacity: line.unit_capacity,
  unit_amount: line.currency_unit_amount,
})

export interface ImportedRow {
  code: string
  /** Without one the item costs what it usually costs this customer. */
  price?: number
  quantity: number
}

/**
 * The rows of an imported sheet, the cells that should hold a number but do not, and the headings of other columns with
 * values. The first row must name the columns "code", "price" and "quantity".
 */
export const importedRows = ([heads = [], ...body]: unknown[][]) => {
  const names = heads.map(head =>
    String(head ?? '')
      .trim()
      .toLowerCase(),
  )
  const faults: { row: number; column: string; value: string }[] = []
  const rows = body.flatMap((cells, index): ImportedRow[] => {
    const cell = (column: string) => cells[names.indexOf(column)]
    const figure = (column: string) => {
      const value = cell(column)
      if (value === undefined || value === null || value === '') return undefined
      const number = readNumber(value)
      if (number === undefined || number < 0) faults.push({ row: index + 2, column, value: String(value) })
      return number
    }
    const code = String(cell('code') ?? '').trim()
    return code ? [{ code, price: figure('price') || undefined, quantity: figure('quantity') || 1 }] : []
  })
  const isUnread = (name: string, place: number) =>
    name && !['code', 'price', 'quantity'].includes(name) && body.some(cells => String(cells[place] ?? '').trim())
  return { rows, faults, unread: heads.filter((_, place) => isUnread(names[place], place)).map(String) }
}
