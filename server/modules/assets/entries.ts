/*
 * Builds the endpoints for the two kinds of entries of an asset: operations and deprecations. Both
 * go through `entries`, which finds the asset from the path, rounds the amount and leaves the rest
 * to the `complete` and `check` of each kind. After an entry is created, changed or deleted,
 * postAsset books the whole life of the asset again, since later entries build on earlier ones.
 */
import { roundMoney } from '@contract/money'
import { desc, eq } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import type { AnyRecordType } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { accountByCode, holdBooks, unpostJournal } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { checkAccount, rightTo } from './access'
import { assetResource } from './assets'
import { postAsset, sourceOf } from './post'
import { deprecationRecord, operationRecord } from './record'
import { assetDeprecations, assetOperations } from './tables'

/**
 * Entries of both tables pass through the same functions, so this joins their columns and makes
 * each optional.
 */
type Values = Partial<typeof assetOperations.$inferSelect & typeof assetDeprecations.$inferSelect>

interface Entries {
  date: PgColumn
  fields: string[]
  complete?(context: Context, values: Values, before?: Values): Promise<unknown>
  check(context: Context, values: Readonly<Values>, before?: Values): FieldErrors | void
}

/** The asset in the path, if the caller may use it for this purpose. */
const assetOf = async (context: Context, purpose: Purpose) =>
  (await assetResource.row(context, context.params.asset_id, purpose)).id

const keysTo = (purpose: Purpose) => Object.values(rightTo(purpose))

/** Whoever may see or change an asset may also see or change its entries. */
const entries = (name: string, type: AnyRecordType, { date, fields, complete, check }: Entries) => {
  const path = `modules/ams/assets/{asset_id}/${name}`
  const { table } = type
  const scope = async (context: Context, purpose: Purpose) => eq(table.asset_id, await assetOf(context, purpose))
  const changing = keysTo('update')
  // The path is registered in two parts because the rights differ: reading takes the rights to
  // view an asset, while creating, changing and even deleting an entry take those to update it.
  return [
    ...resource(path, type, {
      methods: ['list', 'get'],
      fields: [],
      rights: { view: keysTo('view') },
      scope,
      where: { date_range: (range, context) => during(date, range, context) },
      order: [desc(date), desc(table.id)],
    }),
    ...resource(path, type, {
      methods: ['create', 'update', 'delete'],
      fields,
      rights: { create: changing, update: changing, delete: changing },
      scope,
      complete: async (context, values: Values, before?: Values) => {
        await holdBooks(context)
        // The asset is taken from the path; `asset_id` is not among the fields of either kind.
        values.asset_id = await assetOf(context, 'update')
        if (values.amount) values.amount = roundMoney(values.amount, await baseCurrency(context))
        await complete?.(context, values, before)
      },
      check,
      saved: (context, { asset_id }) => postAsset(context, asset_id),
      remove: async (context, { id, asset_id }) => {
        // The journal has to go separately, because postAsset goes through the entries that still
        // exist and would not reach this one.
        await unpostJournal(context, sourceOf(table, id))
        await context.db.delete(table).where(eq(table.id, id))
        await postAsset(context, asset_id)
      },
    }),
  ]
}

const completeOperation = async (context: Context, values: Values, before?: Values) => {
  // The type of an operation never changes.
  const type = (values.type = before?.type ?? values.type)
  // A write-off brings in no money, whatever amount was sent.
  if (type === 'write_off') values.amount = 0
  const code = context.body.account_code
  // A changed sale keeps its account if the request names none, for example when just its date
  // moves. A new sale goes on and must name one.
  if (type !== 'sell' || (before && code === undefined)) return
  if (!code) throw invalid({ account_code: 'required' })
  const account = await accountByCode(context, 'account_code', code)
  if (account.id !== before?.account_id) await checkAccount(context, 'account_code', account.id)
  values.account_id = account.id
}

export default [
  ...entries('operations', operationRecord, {
    date: assetOperations.starts_at,
    fields: ['type', 'starts_at', 'amount'],
    complete: completeOperation,
    // Zero is allowed here, as an asset can be re-evaluated to nothing.
    check: (_context, { amount = 0 }) => (amount < 0 ? { amount: 'wrong' } : undefined),
  }),
  ...entries('deprecations', deprecationRecord, {
    date: assetDeprecations.depreciated_at,
    fields: ['depreciated_at', 'amount'],
    // Later values win: a stored amount of 50 still counts when a change leaves it out, but a new
    // entry without an amount ends at 0 and is refused.
    check: (_context, values, before) =>
      ({ amount: 0, ...before, ...values }).amount > 0 ? undefined : { amount: 'wrong' },
  }),
]
