/*
 * Serves contracts and ties them to items, units and approvals. A saved contract first gets its
 * pairs with their agreed prices, then its units are checked against other buyers, and its
 * approval is handled last. Approvers pass the scope as well, so changing and removing refuse them
 * separately. A change to a template's text withdraws the approvals of contracts printed with it.
 */
import { choiceName, isAboutItems, isAboutUnits } from '@contract/contracts'
import { modelClass } from '@contract/models'
import { and, eq, getTableColumns, inArray, sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { SheetColumn } from '../../core/export'
import { asId, asIds } from '../../core/query'
import { tie, type Found } from '../../core/record'
import { forbidden, invalid } from '../../core/refusal'
import { during, enteredBy, resource, type ResourceOptions } from '../../core/resource'
import { type Changes, onEventOf } from '../../core/events'
import { approveRecord } from '../approvals'
import { defineApproval } from '../approvals/agreement'
import { saveApproval } from '../approvals/approvers'
import { approvedRecords } from '../approvals/record'
import { withdrawApprovals } from '../approvals/turns'
import { byOwnValues, completeContractFields, keyOf, ownFieldsOf } from '../common/own-fields'
import { faultOfCustomer } from '../customers'
import { items } from '../items/tables'
import { refuseTaken } from '../real-estates'
import { realEstateItems as units } from '../real-estates/tables'
import { areOfOthers, visibleContracts } from './access'
import { contractRecord } from './record'
import { contractFields, contractItems, contracts, contractTemplates, contractUnits, type ContractRow } from './tables'
import { typeNames } from './texts'

export const contractsPath = 'modules/crm/contracts'

const model = modelClass.crmContract

// An approval holds for these values; a contract whose type changes, for example, has to be
// approved again. The pairs are named item_ids and unit_ids here, not items_ids and
// real_estate_item_ids as in the request.
defineApproval(contracts, {
  agreed: ['type', 'customer_id', 'template_id', 'custom', 'item_ids', 'unit_ids'],
  own: ({ member_id }) => [member_id],
})

/** A contract is printed with the text of its template, so another text is another contract. */
onEventOf(contractTemplates, async (context, { name, record, changes }) => {
  // Renaming a template leaves the approvals alone; only a change of its content goes on.
  if (name !== 'updated' || !changes.content) return
  const printed = and(eq(contracts.template_id, record.id), inArray(contracts.id, approvedRecords(context, model)))
  for (const { id } of await context.db.select().from(contracts).where(printed))
    await withdrawApprovals(context, model, id)
})

/**
 * The scope lets an approver through even for an update, since approving needs the row. This is
 * what keeps him from editing or deleting it.
 */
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
  // On creation there is no earlier row, hence nobody to refuse.
  if (before) await refuseApprover(context, before)
  return faultOfCustomer(context, values, before)
}

/**
 * The kinds of things that a contract can be about, each with its table of pairs and the table of the records. The
 * pairs also hold the agreed price.
 */
const subjects = [
  { named: 'items_ids', isWanted: isAboutItems, pairs: contractItems, column: 'item_id', catalog: items },
  { named: 'real_estate_item_ids', isWanted: isAboutUnits, pairs: contractUnits, column: 'unit_id', catalog: units },
] as const

/**
 * Brings the pairs of one kind in line with the request and returns what tie reports as changed.
 * Prices already agreed are kept, and newly added records get the price of today.
 */
const storeSubject = async (
  { db, ...context }: Context,
  { id, type }: ContractRow,
  body: Record<string, unknown>,
  { named, isWanted, pairs, column, catalog }: (typeof subjects)[number],
) => {
  const given = body[named]
  // A request that does not mention this kind leaves its pairs and prices as they are. If the type
  // does not want the kind, the list below is empty and existing pairs are removed, whatever was
  // sent.
  if (isWanted(type) && given === undefined) return
  const ids = isWanted(type) ? [...new Set(asIds(given))] : []
  // Duplicates are dropped first, as they would spoil the count: 3, 3, 9 becomes 3, 9, and if only
  // 3 exists the count is 1 instead of 2 and the request is refused. Malformed ids stop before the
  // query.
  const known = ids.every(asId) && (await db.$count(catalog, among(catalog.id, ids))) === ids.length
  if (!known) throw invalid({ [named]: 'missing_record' })
  const ofContract = eq(pairs.contract_id, id)
  const other = getTableColumns<PgTable>(pairs)[column]
  // Read before tie changes the pairs, because afterwards the earlier prices could no longer be
  // relied on.
  const former = await db.select({ other, price: pairs.price }).from(pairs).where(ofContract)
  const changes = await tie({ db, ...context }, pairs, { contract_id: id }, column, ids)
  // Maps record id to agreed price, such as {"7": 5}. In the update, record 7 stays at 5 even if
  // the catalog now says 6, while record 8, absent from the map, falls back to the catalog.
  const agreed = JSON.stringify(Object.fromEntries(former.map(({ other, price }) => [other, price])))
  const today = sql`(select ${catalog.price} from ${catalog} where ${catalog.id} = ${other})`
  await db
    .update(pairs)
    .set({ price: sql`coalesce((${agreed}::jsonb ->> ${other}::text)::numeric, ${today})` })
    .where(ofContract)
  return changes
}

/** A down payment reserves units, as long as nobody else has bought or reserved them. */
const keepUnitsFree = async (context: Context, contract: ContractRow, changes: Changes, before?: ContractRow) => {
  const { id, type, customer_id } = contract
  // Saving a down payment again without touching its type, customer or pairs skips the check. A
  // new contract has no earlier row, so it never counts as the same.
  const isSame = before?.type === type && before.customer_id === customer_id && !Object.keys(changes).length
  if (type !== 'real_estate_down_payment' || isSame) return
  const reserved = await context.db.select().from(contractUnits).where(eq(contractUnits.contract_id, id))
  await refuseTaken(
    context,
    reserved.map(({ unit_id }) => unit_id),
    customer_id,
    'real_estate_item_ids',
  )
}

const unitName = ({ id, code }: { id: number; code: string | null }) => code ?? `#${id}`

type Column = SheetColumn<Found<typeof contractRecord>>

const sheet = async (context: Context): Promise<Column[]> => [
  { key: 'member' },
  { key: 'client', value: ({ customer }) => customer },
  { key: 'type', states: typeNames },
  { key: 'items', value: ({ items, real_estate_items: units }) => [...items, ...units.map(unitName)] },
  ...(await ownFieldsOf(context, contractFields)).map((field): Column => ({
    key: `custom.${keyOf(field)}`,
    label: field.name,
    // A number field stored as '12' becomes the number 12, so the sheet can calculate with it;
    // text that is not a number is shown as it is. A date keeps its first ten characters, the day
    // as it was written, without shifting it to another time zone.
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
  narrowed: 'member_id',
  rights: { delete: 'crm_delete_contracts' },
  sheet,
  rangedExport: 'GET',
  complete,
  check,
  // The order matters: keepUnitsFree reads the stored pairs and needs the changes of both kinds,
  // so it has to come after the loop.
  async saved(context, contract, body, before) {
    const changes = {}
    for (const subject of subjects) Object.assign(changes, await storeSubject(context, contract, body, subject))
    await keepUnitsFree(context, contract, changes, before)
    await saveApproval(context, model, contract.id, body)
    return changes
  },
  async remove(context, contract) {
    // The right to delete contracts is not enough for somebody who can only read or approve this
    // one.
    await refuseApprover(context, contract)
    await context.db.delete(contracts).where(eq(contracts.id, contract.id))
  },
})

export const approveContract = async (context: Context) => {
  // With 'update' the scope still includes approvers but drops those who see the contract only
  // through its customer. The contract is read again after the approval, so that the answer shows
  // the new state.
  const { id } = await contractResource.row(context, context.params.id, 'update')
  await approveRecord(context, model, id)
  return done(context, 'updated', await contractRecord.find(context, id))
}
