/*
 * Serves discount offers, whose groups tie items to slices, that is, discount levels with a target
 * to reach. The generic resource stores an offer with its groups, while the items of a group have
 * their own requests, which find the group through namedGroup first. The lookup for an item joins
 * from its group rows to the running offers, adds earlier purchases where the offer type counts
 * them, and picks one slice per group. It changes nothing and only tells which discounts are
 * within reach.
 */
import { and, eq, gte, inArray, lte, ne, sql } from 'drizzle-orm'
import { done, paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, get, post } from '../../core/endpoint'
import { linesOf } from '../../core/lines'
import { asId, asIds, asNumber, asObject } from '../../core/query'
import { linked, many, record, type RecordFrom } from '../../core/record'
import { invalid, notFound, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { items } from '../items/tables'
import { offerGroups, offerItems, salesOffers, salesOrderItems, salesOrders, type OfferSlice } from './tables'

const path = 'modules/common/sales/offers'
const can = 'common_sales_offers_create'

const offeredItem = record(items)
const groupRecord = record(offerGroups, { items: linked(offerItems, 'group_id', 'item_id', () => offeredItem) })
const offerRecord = record(salesOffers, { groups: many(() => groupRecord, 'offer_id') })

export type SalesOffer = RecordFrom<typeof offerRecord>

/**
 * Keeps only these two keys of what was sent. A number that comes out as nothing becomes 0, which
 * is below the minimum of 1 in check, so it ends as a field error and not as a stored gap.
 */
const readSlice = (sent: unknown): OfferSlice => {
  const { target_value, discount_value } = asObject(sent)
  return { target_value: asNumber(target_value) ?? 0, discount_value: asNumber(discount_value) ?? 0 }
}

/**
 * The items of a group are not read from the form. They are added and removed by their own requests, and the form's
 * list may be outdated.
 */
const groups = linesOf(offerGroups, 'offer_id', {
  fields: ['name', 'target', 'slices'],
  complete: (_, group) => (group.slices = group.slices.map(readSlice)),
  check(_, group) {
    const errors: FieldErrors = {}
    // The index is part of the error key, so the form can mark the exact input: a discount of 120
    // in the second slice gives slices.1.discount_value.
    for (const [index, { target_value, discount_value }] of group.slices.entries()) {
      if (target_value < 1) errors[`slices.${index}.target_value`] = 'wrong'
      if (discount_value < 1 || discount_value > 100) errors[`slices.${index}.discount_value`] = 'wrong'
    }
    return errors
  },
})

const namedGroup = async (context: Context) => {
  const group = await groupRecord.find(context, context.params.group)
  if (!group) throw notFound()
  return group
}

const listItems = async (context: Context) => {
  const { items } = await namedGroup(context)
  const page = paging(context)
  // The group is loaded with all its items and cut here: offset 20 with 10 per page gives the
  // items at indexes 20 to 29. The total is the length of the uncut list.
  return paged(items.slice(page.offset, page.offset + page.per_page), items.length, page)
}

const addItems = async (context: Context) => {
  const { id: group_id } = await namedGroup(context)
  // Duplicates must go before the count below: 4, 4, 7 becomes 4, 7, and two records found are
  // then enough.
  const ids = [...new Set(asIds(context.body.item_ids))]
  const added = await offeredItem.select(context, inArray(items.id, ids))
  // All or nothing: one id without a record refuses the whole request before anything is inserted,
  // and so does an empty list.
  if (!ids.length || added.length < ids.length) throw invalid({ item_ids: 'missing_record' })
  await context.db
    .insert(offerItems)
    .values(ids.map(item_id => ({ group_id, item_id })))
    .onConflictDoNothing()
  // Rows that conflict with stored ones were skipped, so this names all requested items, not only
  // the new ones.
  return done(context, 'created', added)
}

const removeItem = async (context: Context) => {
  const { id } = await namedGroup(context)
  const item = eq(offerItems.item_id, asId(context.params.item) ?? 0)
  await context.db.delete(offerItems).where(and(eq(offerItems.group_id, id), item))
  return done(context, 'deleted')
}

type Offered = { offer: typeof salesOffers.$inferSelect; group: typeof offerGroups.$inferSelect }
type Sale = Record<'customer_id' | 'order_id', number | undefined>

/**
 * How much the customer has bought of a group's items since the offer began, without the order that is being edited.
 */
const boughtBefore = async ({ db }: Context, { offer, group }: Offered, { customer_id, order_id }: Sale) => {
  // Other offer types, and sales without a customer, count the current line alone.
  if (offer.type !== 'full_period' || !customer_id) return 0
  const measure = group.target === 'qty' ? salesOrderItems.quantity : salesOrderItems.total_amount
  // A sum without grouping gives exactly one row, so the destructuring holds even when nothing was
  // bought, and coalesce turns its null into 0.
  const [{ bought }] = await db
    .select({ bought: sql`coalesce(sum(${measure}), 0)`.mapWith(Number) })
    .from(salesOrderItems)
    .innerJoin(salesOrders, eq(salesOrders.id, salesOrderItems.order_id))
    .innerJoin(offerItems, and(eq(offerItems.item_id, salesOrderItems.item_id), eq(offerItems.group_id, group.id)))
    .where(
      and(
        eq(salesOrders.customer_id, customer_id),
        gte(salesOrders.created_at, offer.starts_at),
        ne(salesOrders.id, order_id ?? 0),
      ),
    )
  return bought
}

/** For each active offer with this item: the highest discount level that the line reaches. The best one comes first. */
const activeOffers = async (context: Context) => {
  const { db, query, params } = context
  const sale = { customer_id: asId(query.customer_id), order_id: asId(query.order_id) }
  // Both ends are inclusive.
  const running = and(lte(salesOffers.starts_at, now(context)), gte(salesOffers.ends_at, now(context)))
  // One row for each group that holds the item, so an offer can appear twice, told apart by
  // group_id.
  const candidates = await db
    .select({ offer: salesOffers, group: offerGroups })
    .from(offerItems)
    .innerJoin(offerGroups, eq(offerGroups.id, offerItems.group_id))
    .innerJoin(salesOffers, eq(salesOffers.id, offerGroups.offer_id))
    .where(and(eq(offerItems.item_id, asId(params.item) ?? 0), running))
  const active = []
  for (const { offer, group } of candidates) {
    const own = asNumber(group.target === 'qty' ? query.quantity : query.amount) ?? 0
    const reached = own + (await boughtBefore(context, { offer, group }, sale))
    // Sorted from the highest target down, so the first match is the highest level reached. With
    // levels at 10 and 50, a line of 8 after earlier purchases of 45 makes 53 and gets the level
    // at 50; without them, 8 reaches none and the group is left out.
    const slice = group.slices.toSorted((a, b) => b.target_value - a.target_value).find(s => s.target_value <= reached)
    const { id, name, type, ends_at } = offer
    if (slice) active.push({ id, name, type, ends_at, group_id: group.id, target: group.target, ...slice })
  }
  return { data: active.sort((a, b) => b.discount_value - a.discount_value) }
}

export type ActiveOffer = Awaited<ReturnType<typeof activeOffers>>['data'][number]

export default [
  get(`${path}/item-offers/{item}`, activeOffers),
  get(`${path}/groups/{group}/items`, listItems),
  post(`${path}/groups/{group}/items`, addItems, { can }),
  del(`${path}/groups/{group}/items/{item}`, removeItem, { can }),
  ...resource(path, offerRecord, {
    fields: ['name', 'type', 'starts_at', 'ends_at'],
    lines: { groups },
    search: ['name'],
    rights: { create: can, update: can, delete: can },
    check: (_, values, before) => {
      // An update may send only one of the dates; the stored offer supplies the other. Equal dates
      // pass.
      const { starts_at, ends_at } = { ...before, ...values }
      if (ends_at! < starts_at!) return { ends_at: 'before_start' }
    },
  }),
]
