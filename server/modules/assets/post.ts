/*
 * Turns an asset and its entries into journals. The rows of both entry tables become one list,
 * lifeOf sorts it and works out the values before each step, and faultOf looks for a broken rule
 * before anything is posted. Then the purchase and each step are posted under their own source,
 * which is also how unpostAsset finds them again.
 */
import { roundMoney } from '@contract/money'
import { eq } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import { credit, debit, holdBooks, postJournal, unpostJournal } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { disposes, lifeOf, linesOf, type Step } from './life'
import { assetDeprecations, assetOperations, assets, type AssetRow } from './tables'
import { texts } from './texts'

export const sourceOf = (table: PgTable, id: number) => ({ type: kindOf(table), id })

const entriesOf = async ({ db }: Context, asset: number) => {
  const { id, asset_id } = assetOperations
  // Sorting by id matters later: lifeOf keeps this order for entries with the same moment and
  // rank.
  const operations = await db.select().from(assetOperations).where(eq(asset_id, asset)).orderBy(id)
  const deprecations = await db
    .select()
    .from(assetDeprecations)
    .where(eq(assetDeprecations.asset_id, asset))
    .orderBy(assetDeprecations.id)
  return [
    ...operations.map(row => ({ ...row, date: row.starts_at, source: sourceOf(assetOperations, row.id) })),
    ...deprecations.map(row => ({
      ...row,
      type: 'deprecation' as const,
      date: row.depreciated_at,
      source: sourceOf(assetDeprecations, row.id),
    })),
  ]
}

const faultOf = (context: Context, asset: AssetRow, life: Step[], currency: string) => {
  // Days are compared, not moments, so an entry may be earlier in the day than the purchase
  // itself.
  const dayOf = (date: Date) => asDay(date.toISOString(), context)!
  if (life.length && dayOf(life[0].date) < dayOf(asset.purchase_date)) return texts.before_purchase
  // The steps are in order of time, so a sale or write-off is allowed only as the last one.
  if (life.slice(0, -1).some(disposes)) return texts.after_disposal
  // `bookValue` is the value before the step. With 100,000 before, a depreciation of 30,000 leaves
  // 70,000, which is refused if the salvage value is 80,000.
  const left = life
    .filter(({ type }) => type === 'deprecation')
    .map(step => roundMoney(step.bookValue - step.amount, currency))
  if (left.some(value => value < asset.salvage_amount)) return texts.below_salvage
}

/** Books the purchase and all entries of an asset again, because each entry depends on those before it. */
export const postAsset = async (context: Context, id: number) => {
  const { db } = context
  await holdBooks(context)
  const [asset] = await db.select().from(assets).where(eq(assets.id, id))
  const { name, price, branch_id } = asset
  const currency = await baseCurrency(context)
  const life = lifeOf(price, await entriesOf(context, id), currency)
  const fault = faultOf(context, asset, life, currency)
  if (fault) throw new Refusal(422, fault)

  // The same account must serve the purchase and all steps, or a disposal would not clear the cost
  // from where it was booked.
  const main = asset.main_account_id ?? 'equipment'
  const named = { notes: name }
  await postJournal(context, sourceOf(assets, id), 'asset_price', {
    date: asset.purchase_date,
    branch_id,
    lines: [debit(main, price, named), credit(asset.cash_account_id ?? 'opening', price, named)],
  })
  for (const step of life) {
    const lines = linesOf(step, main).map(line => ({ ...line, ...named }))
    await postJournal(context, step.source, `asset_${step.type}`, { date: step.date, branch_id, lines })
    // The difference is stored because the book value and the report read it from the row. It is
    // written at each posting, since a change to an earlier entry can alter it.
    if (step.type === 'reevaluate')
      await db.update(assetOperations).set({ difference: step.difference }).where(eq(assetOperations.id, step.id))
  }
}

export const unpostAsset = async (context: Context, id: number) => {
  for (const { source } of await entriesOf(context, id)) await unpostJournal(context, source)
  await unpostJournal(context, sourceOf(assets, id))
}
