import { sumOf } from '@contract/values'
import type { PgTable } from 'drizzle-orm/pg-core'
import { among, kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import type { AnyRow, Embedded, Found } from '../../core/record'
import type { ServerText } from '../../core/texts'
import { shortItem } from './record'
import { items } from './tables'

/** The quantity of a record that an order wants, and the quantity that it already had. */
export interface Wanted {
  id: number
  quantity: number
  before: number
}

/** Who wants it, and from which day to which. An order that sells something has it without an end. */
export interface Wanting {
  /** The order itself, once it is stored. */
  id?: number
  customer_id?: number | null
  starts_at?: string | null
  ends_at?: string | null
}

interface Linkable<T extends PgTable> {
  /** The record that a line answers as `itemizable`. */
  record: () => Embedded<T, any>
  /** The name for a line without a name of its own, and the price below which only some members may sell. */
  describe: (row: T['$inferSelect']) => { name: string; price: number }
  /**
   * Returns the reasons why an order cannot have more of these records than before, by their ids. Orders are checked
   * one at a time, so two orders cannot both take the last one.
   */
  refuse?: (context: Context, wanted: Wanted[], order: Wanting) => Promise<Map<number, ServerText>>
}

const linkables = new Map<string, Linkable<any>>()

/** Allows lines of orders to refer to records of this table, like items of the catalog. */
export const defineLinkable = <T extends PgTable>(table: T, linkable: Linkable<T>) =>
  void linkables.set(kindOf(table), linkable)

defineLinkable(items, { record: () => shortItem, describe: ({ name, price }) => ({ name, price }) })

/** A line that may refer to a record. */
interface Linking {
  itemizable_type: string | null
  itemizable_id: number | null
}

const keyOf = (type: string | null, id: number | null) => `${type} ${id}`

export const isSameLink = (one: Linking, other?: Linking) =>
  one.itemizable_type === other?.itemizable_type && one.itemizable_id === other.itemizable_id

/** Finds a value for each line, by the record to which it refers. */
const forEach = async <Line extends Linking, Found>(
  lines: Line[],
  find: (linkable: Linkable<any>, ids: number[], own: Line[]) => Promise<Iterable<[id: number, found: Found]>>,
) => {
  const found = new Map<string, Found>()
  for (const [type, linkable] of linkables) {
    const own = lines.filter(line => line.itemizable_type === type && line.itemizable_id)
    const ids = [...new Set(own.map(line => line.itemizable_id!))]
    if (ids.length) for (const [id, one] of await find(linkable, ids, own)) found.set(keyOf(type, id), one)
  }
  return lines.map(line => found.get(keyOf(line.itemizable_type, line.itemizable_id)))
}

/** Name and price of the record behind each line. Undefined if it no longer exists. */
export const describedLinks = ({ db }: Context, lines: Linking[]) =>
  forEach(lines, async ({ record, describe }, ids) => {
    const { table } = record()
    const rows: AnyRow[] = await db.select().from(table).where(among(table.id, ids))
    return rows.map(row => [row.id, describe(row)])
  })

/**
 * For each line, the reason why its record is not available, if these lines want more of it than the `former` ones had.
 */
export const refusedLinks = <Line extends Linking & { quantity: number }>(
  context: Context,
  lines: Line[],
  former: Line[],
  order: Wanting,
) =>
  forEach(lines, async ({ refuse }, ids, [{ itemizable_type }]) => {
    const sum = (of: Line[], id: number) =>
      sumOf(
        of.filter(line => isSameLink(line, { itemizable_type, itemizable_id: id })),
        'quantity',
      )
    const wanted = ids.map(id => ({ id, quantity: sum(lines, id), before: sum(former, id) }))
    const more = wanted.filter(({ quantity, before }) => quantity > before)
    return (more.length && (await refuse?.(context, more, order))) || []
  })

type ShortItem = Found<typeof shortItem>

/** An item, or a record of another kind without the fields that only items have. */
export type Linked = Pick<ShortItem, 'id' | 'price'> & Partial<ShortItem>

/** The field `itemizable` of a line. */
export const linkedRecord = async (context: Context, lines: Linking[]) => {
  const found = await forEach(lines, async ({ record }, ids) => {
    const { table, select } = record()
    return (await select(context, among(table.id, ids))).map((one: Linked): [number, Linked] => [one.id, one])
  })
  return found.map(one => one ?? null)
}
