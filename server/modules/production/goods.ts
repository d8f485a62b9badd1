import { eq } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { items } from '../items/tables'
import { texts } from './texts'

const servicesOf = ({ db }: Context) =>
  readOnce(
    db,
    'services',
    async () =>
      new Set((await db.select({ id: items.id }).from(items).where(eq(items.is_service, true))).map(({ id }) => id)),
  )

/** Services can be neither produced nor used as material. */
export const faultOfGood = async (
  context: Context,
  item_id: number | null | undefined,
  field = 'item_id',
): Promise<FieldErrors> => (item_id && (await servicesOf(context)).has(item_id) ? { [field]: texts.service } : {})

/** For lines of goods and materials that a form sends. */
export const goodsLines = {
  fields: ['item_id', 'quantity'],
  naming: 'item_id',
  check: async (context: Context, line: { item_id: number; quantity: number }) => ({
    ...faultsOfNegatives(line, ['quantity']),
    ...(await faultOfGood(context, line.item_id)),
  }),
} as const

interface Goods {
  item_id: number
  quantity: number
}

/** The quantity of each item. Repeated items are added up, and items with a quantity of zero are left out. */
export const addedUp = (lines: Goods[]): Goods[] => {
  const sums = new Map<number, number>()
  for (const { item_id, quantity } of lines)
    sums.set(item_id, Math.round(((sums.get(item_id) ?? 0) + quantity) * 1000) / 1000)
  return [...sums].flatMap(([item_id, quantity]) => (quantity > 0 ? { item_id, quantity } : []))
}
