import { choiceName, isAboutItems } from '@contract/contracts'
import { modelClass } from '@contract/models'
import { eq, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { SheetColumn } from '../../core/export'
import { asId, asIds } from '../../core/query'
import { tie } from '../../core/record'
import { forbidden, invalid } from '../../core/refusal'
import { during, enteredBy, resource, type ResourceOptions } from '../../core/resource'
import { approveRecord } from '../approvals'
import { removeApproval, saveApproval, withdrawApprovals } from '../approvals/record'
import { byOwnValues, completeContractFields, keyOf, ownFieldsOf } from '../common/own-fields'
import { faultOfCustomer } from '../customers/access'
import { items } from '../items/tables'
import { areOfOthers, visibleContracts } from './access'
import { contractRecord } from './record'
import { contractFields, contractItems, contracts, type ContractRow } from './tables'
import { typeNames } from './texts'

export const contractsPath = 'modules/crm/contracts'

const model = modelClass.crmContract

const terms = ['type', 'customer_id', 'template_id', 'custom'] as const

const refuseApprover = async (context: Context, contract: ContractRow) => {
  const [isOfOthers] = await areOfOthers(context, [contract])
  if (isOfOthers) throw forbidden()
}

type Options = ResourceOptions<typeof contracts>

const completeFields = completeContractFields(contractFields)
const complete: Options['complete'] = (context, values, before) => {
  enteredBy('member_id')(context, values, before)
  return completeFields(context, values, before)
}

const check: Options['check'] = async (context, values, before) => {
  if (before) await refuseApprover(context, before)
  return faultOfCustomer(context, values, before)
}

const storeItems = async (context: Context, { id, type }: ContractRow, given: unknown) => {
  if (isAboutItems(type) && given === undefined) return
  const ids = isAboutItems(type) ? [...new Set(asIds(given))] : []
  const known = ids.every(asId) && (await context.db.$count(items, among(items.id, ids))) === ids.length
  if (!known) throw invalid({ items_ids: 'missing_record' })
  const ofContract = eq(contractItems.contract_id, id)
  const former = await context.db.select().from(contractItems).where(ofContract)
  const changes = await tie(context, contractItems, { contract_id: id }, 'item_id', ids)
  const agreed = JSON.stringify(Object.fromEntries(former.map(({ item_id, price }) => [item_id, price])))
  const today = sql`(select ${items.price} from ${items} where ${items.id} = ${contractItems.item_id})`
  await context.db
    .update(contractItems)
    .set({ price: sql`coalesce((${agreed}::jsonb ->> ${contractItems.item_id}::text)::numeric, ${today})` })
    .where(ofContract)
  return changes
}

const sheet = async (context: Context): Promise<SheetColumn[]> => [
  { key: 'member' },
  { key: 'client', value: ({ customer }) => customer },
  { key: 'type', states: typeNames },
  { key: 'items' },
  ...(await ownFieldsOf(context, contractFields)).map((field): SheetColumn => ({
    key: `custom.${keyOf(field)}`,
    label: field.name,
    value({ custom }) {
      const kept = custom[keyOf(field)]
      if (kept === undefined) return
      if (field.type === 'number' && Number.isFinite(Number(kept))) return Number(kept)
      return field.type === 'date' ? String(kept).slice(0, 10) : choiceName(field, kept)
    },
  })),
]

export const contractResource = resource(contractsPath, contractRecord, {
  fields: ['type', 'customer_id', 'template_id'],
  filters: ['id', 'type', 'customer_id'],
  where: {
    date_range: (range, context) => during(contracts.created_at, range, context),
    custom: byOwnValues(contractFields, contracts.custom),
  },
  scope: visibleContracts,
  rights: { delete: 'crm_delete_contracts' },
  sheet,
  rangedExport: 'GET',
  complete,
  check,
  async saved(context, contract, body, before) {
    const changes = await storeItems(context, contract, body.items_ids)
    // An approval holds for the terms that were approved.
    if (before && (changes?.item_ids || terms.some(term => !isDeepStrictEqual(before[term], contract[term]))))
      await withdrawApprovals(context, model, contract.id)
    await saveApproval(context, model, contract.id, body)
    return changes
  },
  async remove(context, contract) {
    await refuseApprover(context, contract)
    await removeApproval(context, model, contract.id)
    await context.db.delete(contracts).where(eq(contracts.id, contract.id))
  },
})

export const approveContract = async (context: Context) => {
  const { id } = await contractResource.row(context, context.params.id, 'update')
  await approveRecord(context, model, id)
  return done(context, 'updated', await contractRecord.find(context, id))
}
