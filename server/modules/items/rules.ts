import { isBoundToPrices } from '@contract/item-pricing'
import { inArray, or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import { hasTarget } from '../team/employee'
import { itemCategories, type items } from './tables'
import { texts } from './texts'

type Item = typeof items.$inferSelect

export const itemsPath = 'modules/common/resources/items'
/** The group of named records with the units for items. */
export const unitGroup = 'item-unit'

const amounts = ['price', 'cost', 'commission_rate', 'minimum_amount', 'lifetime'] as const

export const mayPrice = ({ member, can }: Context) => !isBoundToPrices({ isOwner: Boolean(member?.is_owner), can })

/** Sellers earn by the commissions of items, so they are set by those who set targets. */
const isOtherCommission = (item: Partial<Item>, before?: Item) => {
  const [next, former] = [item.commission_rate ?? 0, before?.commission_rate ?? 0]
  return next !== former || (next !== 0 && item.commission_type !== before?.commission_type)
}

/** Nobody sets a commission that pays himself, but for the owner. */
const mayCommission = async (context: Context) =>
  context.can('crm_manage_targets') &&
  (!context.member || context.member.is_owner || !(await hasTarget()(context, context.member.id)))

/** Finds mistakes in an item from a form or a spreadsheet. */
export const itemFaults = async (context: Context, values: Partial<Item>, before?: Item) => {
  const item = { ...before, ...values }
  const errors: FieldErrors = {}
  for (const field of amounts) if (Number(values[field]) < 0) errors[field] = 'not_negative'
  if (before && item.price !== before.price && !mayPrice(context)) errors.price = texts.price_fixed
  if (isOtherCommission(item, before) && !(await mayCommission(context)))
    errors.commission_rate = texts.commission_fixed
  if (item.commission_type !== 'flat' && Number(item.commission_rate) > 100)
    errors.commission_rate = texts.above_hundred
  if (values.is_service && before && before.avg_cost !== null) errors.is_service = texts.has_been_stocked
  return errors
}

/** A main category includes all categories below it. */
export const inCategories = (column: PgColumn, given: unknown, { db }: Pick<Context, 'db'>) => {
  const ids = asIds(given)
  if (!ids.length) return undefined
  const { id, parent_id } = itemCategories
  return inArray(
    column,
    db
      .select({ id })
      .from(itemCategories)
      .where(or(inArray(id, ids), inArray(parent_id, ids))),
  )
}
