/*
 * Keeps the shop's coupons and decides whether an order may use one. The endpoints store a coupon
 * together with its scopes, the rows that name included or excluded categories and products. When
 * an order arrives, validCoupon finds the coupon by code, checks its dates, minimum and earlier
 * uses, and returns it with its terms, from which the discount can be worked out. Uses are not
 * stored in a counter: they are counted from the orders that are not canceled, so canceling an
 * order gives its use back.
 */
import { mostDiscount, type CouponTerms } from '@contract/marketplace'
import { modelClass } from '@contract/models'
import { and, eq, isNotNull, isNull, ne, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { readRows } from '../../core/input'
import { asIds, asText } from '../../core/query'
import { dealt, idsOf, one, record, shownOnlyWithout, type Field, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled, type Words } from '../../core/texts'
import { base, categoryRecord } from './catalog'
import { shortProduct } from './products'
import { ecomCoupons, ecomCouponScopes as scopes, ecomOrders, type CouponRow, type EComOrderRow } from './tables'
import { texts } from './texts'

type ScopeRow = typeof scopes.$inferSelect

/**
 * Sorted by id, so the scopes of a coupon come out in the order in which they were saved.
 */
const scopeRows = ({ db }: Context, coupons: { id: number }[]) =>
  db
    .select()
    .from(scopes)
    .where(among(scopes.coupon_id, idsOf(coupons)))
    .orderBy(scopes.id)

/**
 * Returns one entry per row in the order of the rows, which scope relies on when it pairs them by
 * index. A row names either a product or a category, so a row without a product must have a
 * category.
 */
const recordables = async (context: Context, rows: ScopeRow[]) => {
  const categories = await one('category_id', () => categoryRecord)(context, rows)
  const products = await one('product_id', () => shortProduct)(context, rows)
  return rows.map((_, index) =>
    products[index]
      ? { recordable_type: modelClass.ecomProduct, recordable: products[index] }
      : { recordable_type: modelClass.ecomCategory, recordable: categories[index]! },
  )
}
type Recordable = Awaited<ReturnType<typeof recordables>>[number]

/**
 * Makes the field for one side of the scopes. It loads the rows of all listed coupons in one query
 * and then deals them out by coupon_id.
 */
const scope =
  (excluded: boolean): Field<Recordable[]> =>
  async (context, coupons) => {
    // Filtering comes before the lookup, so that the indexes of rows and found match below.
    const rows = (await scopeRows(context, coupons)).filter(row => row.excluded === excluded)
    const found = await recordables(context, rows)
    return dealt(
      coupons,
      rows.map((row, index) => [row.coupon_id, found[index]]),
    )
  }

const couponRecord = record(ecomCoupons, {
  includables: scope(false),
  excludables: scope(true),
  is_of_others: shownOnlyWithout('ecom_update_coupons'),
})

export type EComCoupon = RecordFrom<typeof couponRecord>

/** The form's lists of ids that say for which products and categories a coupon is valid. */
const sentScopes = {
  included_categories: { excluded: false, column: 'category_id' },
  included_products: { excluded: false, column: 'product_id' },
  excluded_categories: { excluded: true, column: 'category_id' },
  excluded_products: { excluded: true, column: 'product_id' },
} as const

/**
 * Replaces the lists that were sent. A list missing from the body keeps its rows, while an empty
 * one clears them.
 */
const saveScope = async (context: Context, { id }: CouponRow, body: Record<string, unknown>) => {
  for (const [name, { excluded, column }] of Object.entries(sentScopes)) {
    if (body[name] === undefined) continue
    // Ids sent twice are stored once: [3, 3, 5] for included_categories becomes two rows, with
    // category_id 3 and 5.
    const named = [...new Set(asIds(body[name]))].map(value => ({ [column]: value }))
    const rows = await readRows(context, scopes, [column], name, named)
    // The column must be part of the condition: without it, saving included products would also
    // delete the included categories.
    const former = and(eq(scopes.coupon_id, id), eq(scopes.excluded, excluded), isNotNull(scopes[column]))
    await context.db.delete(scopes).where(former)
    // Drizzle throws on an insert without values, hence the test for an empty list.
    if (rows.length) await context.db.insert(scopes).values(rows.map(row => ({ ...row, coupon_id: id, excluded })))
  }
}

/** Upper and lower case do not matter. */
const hasCode = (code: string) => sql`lower(${ecomCoupons.code}) = ${code.toLowerCase()}`

/**
 * The own id is left out of the count, or a coupon saved again with its code would clash with
 * itself. An update without a code has nothing to check.
 */
const faultOfCode = async (context: Context, code: string | undefined, own = 0): Promise<FieldErrors> => {
  if (code === undefined) return {}
  if (code.length < 3) return { code: texts.short_code }
  // The turn has to be taken before counting. Otherwise two requests with the same new code could
  // both count 0 and both be stored.
  await takeTurns(context, 'codes of coupons')
  return (await context.db.$count(ecomCoupons, and(hasCode(code), ne(ecomCoupons.id, own)))) ? { code: 'taken' } : {}
}

export default resource(`${base}/coupons`, couponRecord, {
  fields: [
    'code',
    'description',
    'discount_type',
    'discount_value',
    'discount_max',
    'display_discount_max',
    'starts_at',
    'ends_at',
    'free_shipping',
    'exclude_onsale',
    'minimum_sales',
    'use_per_all',
    'use_per_customer',
  ],
  search: ['code'],
  rights: {
    view: 'ecom_view_coupons',
    create: 'ecom_create_coupons',
    update: 'ecom_update_coupons',
    delete: 'ecom_delete_coupons',
  },
  // Looks at the stored values overlaid with the sent ones, because a change of one field can
  // break its partner. Switching a flat coupon of 400 to a percentage sends no discount_value, yet
  // it must be refused, as 400 is over the 100 allowed there. Equal start and end moments pass.
  async check(context, values, before) {
    const { discount_type = 'flat', discount_value = 0, starts_at, ends_at } = { ...before, ...values }
    const most = mostDiscount[discount_type]
    const limits = ['discount_value', 'discount_max', 'minimum_sales', 'use_per_all', 'use_per_customer'] as const
    return {
      ...(await faultOfCode(context, values.code, before?.id)),
      ...(discount_value > most && { discount_value: filled(texts.too_large, { most: most.toLocaleString('en') }) }),
      ...faultsOfNegatives(values, [...limits]),
      ...(starts_at && ends_at && ends_at < starts_at && { ends_at: 'before_start' }),
    }
  },
  saved: saveScope,
})

/**
 * Sorts the coupon's scopes into four lists of ids, which travel with the coupon's own columns.
 */
const termsOf = async (context: Context, coupon: CouponRow): Promise<CouponTerms> => {
  const rows = await scopeRows(context, [coupon])
  // A row of the other side or the other kind gives false or null, which becomes [] and vanishes
  // in flatMap.
  const named = (excluded: boolean) => ({
    categories: rows.flatMap(row => (row.excluded === excluded && row.category_id) || []),
    products: rows.flatMap(row => (row.excluded === excluded && row.product_id) || []),
  })
  return { ...coupon, included: named(false), excluded: named(true) }
}

/**
 * An order row fits this shape too, so refuseUsedCoupon can pass the order itself.
 */
interface Buyer {
  customer_id?: number | null
  phone_number: string
}

/** How many orders have used the coupon: in total, and by this buyer. A guest is known by his phone number only. */
const usesOf = async ({ db }: Context, coupon: CouponRow, { customer_id, phone_number }: Buyer) => {
  const sameNumber = eq(ecomOrders.phone_number, phone_number)
  // A customer's uses are his own orders plus guest orders with his number. For a guest every
  // order with the number counts, also one placed by a customer. The numbers are compared as they
  // stand, so both must be in the same form.
  const isHis = customer_id
    ? or(eq(ecomOrders.customer_id, customer_id), and(isNull(ecomOrders.customer_id), sameNumber))
    : sameNumber
  // Postgres returns count(*) as a bigint, which the driver may hand over as text, hence
  // mapWith(Number).
  const [uses] = await db
    .select({
      all: sql<number>`count(*)`.mapWith(Number),
      his: sql<number>`count(*) filter (where ${isHis})`.mapWith(Number),
    })
    .from(ecomOrders)
    .where(and(eq(ecomOrders.coupon_id, coupon.id), ne(ecomOrders.status, 'canceled')))
  return uses
}

/**
 * Builds the refusal but does not throw it; that is up to the caller. The same text serves as the
 * field's error and as the message of the whole answer.
 */
export const refusedCoupon = (text: Words, code: string, values = {}) => {
  const told = filled(text, { code, ...values })
  return invalid({ coupon_code: told }, told)
}

/**
 * A limit of null becomes Infinity and refuses nobody, while a limit of 0 refuses the first use,
 * since 0 >= 0. The total is checked first, so its message wins when both limits are reached.
 */
const refuseUsed = async (context: Context, coupon: CouponRow, buyer: Buyer, code: string) => {
  const uses = await usesOf(context, coupon, buyer)
  if (uses.all >= (coupon.use_per_all ?? Infinity)) throw refusedCoupon(texts.coupon_used_up, code)
  if (uses.his >= (coupon.use_per_customer ?? Infinity)) throw refusedCoupon(texts.coupon_used, code)
}

/** Canceling an order makes its use of the coupon available again, and other orders may have taken it since. */
export const refuseUsedCoupon = async (context: Context, order: EComOrderRow) => {
  // Call it while the order is still stored as canceled. Otherwise usesOf counts the order itself,
  // and a coupon with use_per_all 1 would refuse the very order that held it.
  const [coupon] = await context.db
    .select()
    .from(ecomCoupons)
    .where(eq(ecomCoupons.id, order.coupon_id ?? 0))
  if (coupon) await refuseUsed(context, coupon, order, coupon.code)
}

/** The coupon if it is valid today for an order with this subtotal. Otherwise refuses and says why. */
export const validCoupon = async (
  context: Context,
  given: unknown,
  subtotal: number,
  currency: string,
  buyer: Buyer,
) => {
  const code = asText(given)
  const [coupon] = await context.db.select().from(ecomCoupons).where(hasCode(code))
  if (!coupon) throw refusedCoupon(texts.no_coupon, code)
  const { starts_at, ends_at, minimum_sales } = coupon
  // Both dates are compared with one moment, and both limits are inclusive.
  const moment = now(context)
  if (starts_at && moment < starts_at) throw refusedCoupon(texts.coupon_not_begun, code)
  if (ends_at && moment > ends_at) throw refusedCoupon(texts.coupon_over, code)
  // A subtotal equal to the minimum passes: with a minimum of 5339.26 an order of 5339.25 is
  // refused, one of 5339.26 is not.
  if (subtotal < minimum_sales)
    throw refusedCoupon(texts.coupon_minimum, code, { amount: `${minimum_sales.toLocaleString('en')} ${currency}` })
  // This reserves nothing. The use counts once an order row carries the coupon's id.
  await refuseUsed(context, coupon, buyer, code)
  return { coupon, terms: await termsOf(context, coupon) }
}
