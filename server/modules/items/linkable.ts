import { sumOf } from '@contract/values'
import type { PgTable } from 'drizzle-orm/pg-core'
import { among, kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import type { AnyRow, Embedded } from '../../core/record'
import type { ServerText } from '../../core/texts'
import { shortItem } from './record'
import { items } from './tables'

/** How much an order is to have of a record, and how much it had before. */
export interface Wanted {
  id: number
  quantity: number
  before: number
}

interface Linkable<T extends PgTable> {
  /** What a line answers as its `itemizable`. */
  record: () => Embedded<T, any>
  /** What a line is called that has no name of its own, and the price below which not everybody may sell. */
  describe: (row: T['$inferSelect']) => { name: string; price: number }
  /**
   * Says why an order cannot have more of these records than it had, by their ids. Orders are checked one at a time, so
   * no two of them take the last one.
   */
  refuse?: (context: Context, wanted: Wanted[]) => Promise<Map<number, ServerText>>
}

const linkables = new Map<string, Linkable<any>>()

/** Lets the lines of orders name the records of a table, as they name the items of the catalog. */
export const defineLinkable = <T extends PgTable>(table: T, linkable: Linkable<T>) =>
  void linkables.set(kindOf(table), linkable)

defineLinkable(items, { record: () => shortItem, describe: ({ name, price }) => ({ name, price }) })

/** A line that names a record, or none. */
export interface Linking {
  itemizable_type: string | null
  itemizable_id: number | null
}

const keyOf = (type: string | null, id: number | null) => `${type} ${id}`

export const isSameLink = (one: Linking, other?: Linking) =>
  one.itemizable_type === other?.itemizable_type && one.itemizable_id === other.itemizable_id

/** For each line what is found for the record that it names. */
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

/** What each line names, as its catalog describes it; nothing where that is no more. */
export const describedLinks = ({ db }: Context, lines: Linking[]) =>
  forEach(lines, async ({ record, describe }, ids) => {
    const { table } = record()
    const rows: AnyRow[] = await db.select().from(table).where(among(table.id, ids))
    return rows.map(row => [row.id, describe(row)])
  })

/** For each line why its record cannot be had, where these lines want more of it than the `former` ones had. */
export const refusedLinks = <Line extends Linking & { quantity: number }>(
  context: Context,
  lines: Line[],
  former: Line[],
) =>
  forEach(lines, async ({ refuse }, ids, [{ itemizable_type }]) => {
    const sum = (of: Line[], id: number) =>
      sumOf(
        of.filter(line => isSameLink(line, { itemizable_type, itemizable_id: id })),
        'quantity',
      )
    const wanted = ids.map(id => ({ id, quantity: sum(lines, id), before: sum(former, id) }))
    const more = wanted.filter(({ quantity, before }) => quantity > before)
    return (more.length && (await refuse?.(context, more))) || []
  })

type ShortItem = Awaited<ReturnType<typeof shortItem.select>>[number]

/** An item, or a record of another kind, which may lack what only items have. */
export type Linked = Pick<ShortItem, 'id' | 'price'> & Partial<ShortItem>

/** The field `itemizable` of a line. */
export const linkedRecord = async (context: Context, lines: Linking[]) => {
  const found = await forEach(lines, async ({ record }, ids) => {
    const { table, select } = record()
    return (await select(context, among(table.id, ids))).map((one: Linked): [number, Linked] => [one.id, one])
  })
  return found.map(one => one ?? null)
}
