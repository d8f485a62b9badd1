/*
 * Serves the assets of a company as a resource and keeps the books in step with them. A request's
 * values go through `complete`, which rounds money and sets the owner and branch, then through
 * `check`, which looks at the asset as it would be after the change. A saved asset is booked again
 * by postAsset, while a removed one first loses its journals and then its row.
 */
import { roundMoney } from '@contract/money'
import { and, eq, ne } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { during, equals, resource } from '../../core/resource'
import { findAccount, holdBooks } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { checkAccount, rightTo } from './access'
import { postAsset, unpostAsset } from './post'
import { assetRecord } from './record'
import { assetOperations, assets, type AssetRow } from './tables'
import { texts } from './texts'

const path = 'modules/ams/assets'

const fields = [
  'name',
  'category',
  'brand',
  'model',
  'quantity',
  'price',
  'purchase_date',
  'service_start_date',
  'lifetime',
  'maintenance_member_id',
  'main_account_id',
  'cash_account_id',
  'salvage_amount',
  'depreciation_method',
  'depreciation_value',
  'depreciation_end_date',
  'depreciation_unit_name',
  'depreciation_unit_total',
] as const

const complete = async (context: Context, values: Partial<AssetRow>, before?: Partial<AssetRow>) => {
  await holdBooks(context)
  const currency = await baseCurrency(context)
  for (const field of ['price', 'salvage_amount'] as const)
    if (values[field]) values[field] = roundMoney(values[field], currency)
  // The creator and his working branch are set at creation; a later change leaves both as they
  // are.
  if (!before) Object.assign(values, { member_id: context.member!.id, branch_id: await workingBranch(context) })
}

const check = async (context: Context, values: Readonly<Partial<AssetRow>>, before?: Partial<AssetRow>) => {
  for (const field of ['main_account_id', 'cash_account_id'] as const)
    if (values[field] !== before?.[field]) await checkAccount(context, field, values[field])

  // A change may bring one field alone, so it is checked together with the stored ones. With a
  // stored salvage value of 300, lowering the price to 200 is refused.
  const asset = { ...before, ...values } as AssetRow
  const errors: FieldErrors = {}
  for (const field of ['price', 'salvage_amount', 'lifetime', 'depreciation_value', 'depreciation_unit_total'] as const)
    if (asset[field]! < 0) errors[field] = 'wrong'
  if (asset.quantity <= 0) errors.quantity = 'wrong'
  if (asset.depreciation_method === 'percentage' && asset.depreciation_value! > 100) errors.depreciation_value = 'wrong'
  // A negative price already has its own error, so the salvage value is not blamed as well.
  if (asset.price >= 0 && asset.salvage_amount > asset.price) errors.salvage_amount = texts.salvage_exceeds
  // An asset without a main account is booked on 'equipment', so that account is compared instead.
  if (asset.cash_account_id === (await findAccount(context, asset.main_account_id ?? 'equipment')).id)
    errors.cash_account_id = texts.same_account
  return errors
}

export const assetResource = resource(path, assetRecord, {
  fields,
  member: 'member_id',
  rights: { view: rightTo('view'), create: 'ams_assets_create', update: rightTo('update'), delete: rightTo('delete') },
  search: ['name'],
  where: {
    asset_id: id => equals(assets.id, id),
    date_range: (range, context) => during(assets.purchase_date, range, context),
  },
  complete,
  check,
  // A new price or purchase date affects the asset's whole life, so faultOf can still refuse the
  // change here.
  saved: (context, { id }) => postAsset(context, id),
  remove: async (context, { id }) => {
    const { db } = context
    const { asset_id, type } = assetOperations
    if (await db.$count(assetOperations, and(eq(asset_id, id), ne(type, 'reevaluate'))))
      throw new Refusal(409, texts.disposed)
    // This must come before the delete, because unpostAsset finds the journals by reading the
    // asset's entries.
    await unpostAsset(context, id)
    await db.delete(assets).where(eq(assets.id, id))
  },
})
