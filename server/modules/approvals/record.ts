import { takesTurns } from '@contract/approvals'
import { and, asc, eq, inArray, isNotNull, isNull, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { raise, type Changes } from '../../core/events'
import { asIds } from '../../core/query'
import { idsOf, record, type Field, type RecordOf } from '../../core/record'
import { invalid } from '../../core/refusal'
import { isTruthy } from '@contract/values'
import { settingValue } from '../settings/values'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import { cycleFor, standIn } from './cycles'
import { approvalApprovers, approvals } from './tables'

type ApprovalRow = typeof approvals.$inferSelect

export interface Approver {
  id: number
  name: string
  approved: boolean
}

const approversOf: Field<Approver[]> = async (context, rows) => {
  const entries = await context.db
    .select()
    .from(approvalApprovers)
    .where(
      inArray(
        approvalApprovers.approval_id,
        rows.map(({ id }) => id),
      ),
    )
    .orderBy(asc(approvalApprovers.position))
  const people = await shortMember.select(context, inArray(shortMember.table.id, [0, ...entries.map(e => e.member_id)]))
  const names = new Map(people.map(({ id, name }) => [id, name]))
  return rows.map(({ id }) =>
    entries
      .filter(entry => entry.approval_id === id)
      .map(entry => ({ id: entry.member_id, name: names.get(entry.member_id)!, approved: entry.approved_at !== null })),
  )
}

export const approvalRecord = record(approvals, { approvers: approversOf })
export type Approval = RecordOf<typeof approvals, typeof approvalRecord.fields>

/** For the records of a kind that needs approval: `record(expenses, { approval: approvalOf(modelClass.gfExpense) })`. */
export const approvalOf =
  (type: string): Field<Approval | null> =>
  async (context, rows) => {
    const ids = rows.map(({ id }) => id as number)
    const found = await approvalRecord.select(
      context,
      and(eq(approvals.approvable_type, type), inArray(approvals.approvable_id, ids)),
    )
    return ids.map(id => found.find(approval => approval.approvable_id === id) ?? null)
  }

/** A field that follows from the record's `approval`, which is described before it. */
export const ofApproval =
  <V>(read: (approval: Approval | null) => V): Field<V> =>
  (_context, _rows, records) =>
    records.map(({ approval }) => read(approval))

export const approverList = ofApproval(approval => approval?.approvers ?? [])
export const approvedAt = ofApproval(approval => approval?.approved_at ?? null)

const enough = (approvers: { approved_at: Date | null }[], all: boolean) =>
  approvers.length > 0 &&
  (all ? approvers.every(entry => entry.approved_at) : approvers.some(entry => entry.approved_at))

/** Sets whether the record counts as approved, and since when; the moment at which it begins to is an event. */
const settle = async (context: Context, before: ApprovalRow) => {
  const { db } = context
  const { id, is_multi_approval } = before
  const approvers = await db.select().from(approvalApprovers).where(eq(approvalApprovers.approval_id, id))
  const approved = enough(approvers, is_multi_approval)
  if (approved === Boolean(before.approved_at)) return approved
  await db
    .update(approvals)
    .set({ approved_at: approved ? now(context) : null })
    .where(eq(approvals.id, id))
  if (approved)
    await raise(context, {
      name: 'approved',
      table: approvals,
      record: (await approvalRecord.find(context, id))!,
      before,
    })
  return approved
}

export const ofRecord = (type: string, id: number) =>
  and(eq(approvals.approvable_type, type), eq(approvals.approvable_id, id))

/** The ids of the approved records of a kind, for a condition; `when` narrows by the moment of approval. */
export const approvedRecords = ({ db }: Context, type: string, when: SQL = isNotNull(approvals.approved_at)) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .where(and(eq(approvals.approvable_type, type), when))

/** The ids of the records of a kind among whose approvers the caller is, for a condition. */
export const recordsToApprove = ({ db, member }: Context, type: string) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .innerJoin(approvalApprovers, eq(approvalApprovers.approval_id, approvals.id))
    .where(and(eq(approvals.approvable_type, type), eq(approvalApprovers.member_id, member!.id)))

export const entriesOf = ({ db }: Context, approval_id: number) =>
  db
    .select()
    .from(approvalApprovers)
    .where(eq(approvalApprovers.approval_id, approval_id))
    .orderBy(asc(approvalApprovers.position))

/** The members who can approve now: all who have not, or the first of them. */
export const dueApprovers = async (context: Context, approval: ApprovalRow) => {
  const open = (await entriesOf(context, approval.id)).filter(entry => !entry.approved_at)
  const inTurns = takesTurns(approval, await settingValue(context, 'shared', 'approval_multi_method'))
  return (inTurns ? open.slice(0, 1) : open).map(({ member_id }) => member_id)
}

type Ask = (context: Context, id: number, members: number[]) => Promise<unknown>

const askers = new Map<string, Ask>()

/** Says how members are told that a record of this kind waits for their approval. */
export const askForApproval = (type: string, ask: Ask) => void askers.set(type, ask)

/** Who has approved stays so. */
const setApprovers = async ({ db }: Context, approval_id: number, wanted: number[]) => {
  const former = await db.delete(approvalApprovers).where(eq(approvalApprovers.approval_id, approval_id)).returning()
  const stayed = new Map(former.map(entry => [entry.member_id, entry.approved_at]))
  const entries = wanted.map((member_id, position) => ({ approval_id, member_id, position }))
  if (wanted.length)
    await db
      .insert(approvalApprovers)
      .values(entries.map(entry => ({ ...entry, approved_at: stayed.get(entry.member_id) })))
}

/** Who has left the company is no longer waited for; what he has approved stays so. */
const dropLeavers = async (context: Context, { id, is_multi_approval }: ApprovalRow) => {
  const { db } = context
  const entries = await entriesOf(context, id)
  if (enough(entries, is_multi_approval)) return
  const gone = await db.select({ id: members.id }).from(members).where(isNotNull(members.deleted_at))
  const staying = entries.filter(({ member_id, approved_at }) => approved_at || !idsOf(gone).includes(member_id))
  if (staying.length === entries.length) return
  const wanted = new Set(staying.map(({ member_id }) => member_id))
  if (staying.every(({ approved_at }) => approved_at)) wanted.add(await standIn(context))
  await setApprovers(context, id, [...wanted])
}

/** After a change of its approvers: settles an approval, and asks those whose turn has come since. */
export const moveOn = async (context: Context, approval: ApprovalRow, asked: number[]) => {
  await dropLeavers(context, approval)
  const ask = askers.get(approval.approvable_type)
  if ((await settle(context, approval)) || !ask) return
  const newlyDue = (await dueApprovers(context, approval)).filter(id => !asked.includes(id))
  if (newlyDue.length) await ask(context, approval.approvable_id, newlyDue)
}

/** The approvers that a form names. A member cannot make himself one. */
const readApprovers = async (context: Context, given: unknown, former: number[]) => {
  const { member } = context
  const wanted = [...new Set(asIds(given))]
  const known = await shortMember.select(context, inArray(shortMember.table.id, [0, ...wanted]))
  if (known.length < wanted.length) throw invalid({ approvers_ids: 'missing_record' })
  if (member && wanted.includes(member.id) && !former.includes(member.id)) throw invalid({ approvers_ids: 'wrong' })
  return wanted
}

/**
 * Gives a record that has no approvers yet those of its kind's cycle, who are left alone from then on. Without a cycle
 * it keeps the `approvers_ids` and `is_multi_approval` that the record's form sends.
 */
export const saveApproval = async (context: Context, type: string, id: number, body: Context['body']) => {
  const { db } = context
  const [before] = await db.select().from(approvals).where(ofRecord(type, id)).for('update')
  if (before?.cycle_id) return
  const former = before ? (await entriesOf(context, before.id)).map(({ member_id }) => member_id) : []
  const cycle = former.length ? undefined : await cycleFor(context, type)
  const { approvers_ids, is_multi_approval: all } = body
  if (!cycle && approvers_ids === undefined && all === undefined) return

  const asked = before ? await dueApprovers(context, before) : []
  const terms = cycle
    ? { cycle_id: cycle.id, method: cycle.method, is_multi_approval: cycle.is_multiple }
    : { is_multi_approval: all === undefined ? Boolean(before?.is_multi_approval) : isTruthy(all) }
  const [approval] = before
    ? await db.update(approvals).set(terms).where(eq(approvals.id, before.id)).returning()
    : await db
        .insert(approvals)
        .values({ approvable_type: type, approvable_id: id, ...terms })
        .returning()

  if (cycle) await setApprovers(context, approval.id, cycle.approvers)
  else if (approvers_ids !== undefined)
    await setApprovers(context, approval.id, await readApprovers(context, approvers_ids, former))
  await moveOn(context, approval, asked)
}

/** What makes a line of a quotation or an order another one. The rest follows from it. */
const termsOfLine = [
  'item_id',
  'itemizable_id',
  'name',
  'description',
  'quantity',
  'price',
  'currency_price',
  'discount_value',
  'tax_value',
  'tax_included',
]

/** Whether a document's `items` are others now than those that were approved. */
export const changesItems = (changes: Changes) =>
  Object.keys(changes).some(place => {
    const [list, , field] = place.split('.')
    return list === 'items' && (!field || termsOfLine.includes(field))
  })

/** What was approved is another thing now: its approvers begin again. */
export const withdrawApprovals = async (context: Context, type: string, id: number) => {
  const [approval] = await context.db.select().from(approvals).where(ofRecord(type, id)).for('update')
  if (!approval) return
  const asked = approval.approved_at ? [] : await dueApprovers(context, approval)
  await context.db
    .update(approvalApprovers)
    .set({ approved_at: null })
    .where(eq(approvalApprovers.approval_id, approval.id))
  await moveOn(context, approval, asked)
}

/** Lets the approvals that wait for a member who has left go on without him. */
export const passOnApprovals = async (context: Context, member_id: number) => {
  const { db } = context
  const awaited = db
    .select({ id: approvalApprovers.approval_id })
    .from(approvalApprovers)
    .where(and(eq(approvalApprovers.member_id, member_id), isNull(approvalApprovers.approved_at)))
  const running = and(isNull(approvals.approved_at), inArray(approvals.id, awaited))
  for (const approval of await db.select().from(approvals).where(running).orderBy(approvals.id).for('update'))
    await moveOn(context, approval, await dueApprovers(context, approval))
}

/** For a record that is deleted. */
export const removeApproval = ({ db }: Context, type: string, id: number) =>
  db.delete(approvals).where(ofRecord(type, id))
