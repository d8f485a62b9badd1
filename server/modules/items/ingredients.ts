/*
 * Lets an item be made up of others, with requests to list, add and remove its ingredients. The
 * item always comes from the path, which both limits the rows that can be reached and fills in the
 * owner of a new one. Before a row is added, a recursive query makes sure that no item ends up
 * inside itself.
 */
import { carriers } from '@contract/carriers'
import { modelClass } from '@contract/models'
import { eq, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { ingredientRecord } from './record'
import { itemsPath } from './rules'
import { itemIngredients } from './tables'
import { texts } from './texts'

/** The item in the path. */
export const itemInPath = async (context: Context) =>
  (await visibleRecord(context, modelClass.item, context.params.item_id)).id as number

/** Whether `whole` is the same item as `part`, or contains it at any depth. */
const contains = async ({ db }: Context, whole: number, part: number) => {
  // Starts from `whole` itself, so an item is found within itself too. Plain union drops repeated
  // ids, which ends the recursion.
  const found = await db.select({ id: sql`id` }).from(sql`(
    with recursive parts as (
      select ${whole}::int as id
      union select ingredient_id from ${itemIngredients} join parts on item_id = parts.id
    ) select id from parts where id = ${part}) as found`)
  return found.length > 0
}

export default resource(`${itemsPath}/{item_id}/ingredients`, ingredientRecord, {
  methods: ['list', 'create', 'delete'],
  fields: ['ingredient_id', 'quantity'],
  carriers: carriers.items,
  scope: async context => eq(itemIngredients.item_id, await itemInPath(context)),
  complete: async (context, values) => (values.item_id = await itemInPath(context)),
  check: async (context, values): Promise<FieldErrors | void> => {
    await visibleRecord(context, modelClass.item, values.ingredient_id)
    if (values.quantity! < 0.001) return { quantity: 'above_zero' }
    // Must come before the search; otherwise two simultaneous additions could each pass and
    // together close a circle.
    await takeTurns(context, 'ingredients')
    if (await contains(context, values.ingredient_id!, values.item_id!)) return { ingredient_id: texts.contains_itself }
  },
})
