import { takesTurns } from '@contract/approvals'
import { appOfPath } from '@contract/apps'
import { and, asc, eq, getTableColumns, inArray, isNotNull, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf, tables } from '../../core/columns'
import type { Caller, Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, refusalOf, type Endpoint } from '../../core/endpoint'
import { guardChanges, onRecordEvent, raise } from '../../core/events'
import { asId, asIds } from '../../core/query'
import { dealt, idsOf, record, recordsNamed, type AnyRow, type Field, type RecordOf } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { showsRecords } from '../../core/visible-record'
import { isTruthy } from '@contract/values'
import { settingValue } from '../settings/values'
import { activeMembers } from '../team/access'
import { shortMember, type ShortMember } from '../team/members'
import { members } from '../team/tables'
import { cycleFor, standIn } from './cycles'
import { approvalApprovers, approvals } from './tables'
import { texts } from './texts'

type ApprovalRow = typeof approvals.$inferSelect

export interface Approver {
  id: number
  name: string
  user: ShortMember['user']
  status: 'pending' | 'approved' | 'declined'
  approved: boolean
}

type Entry = typeof approvalApprovers.$inferSelect

const statusOf = ({ approved_at, declined_at }: Pick<Entry, 'approved_at' | 'declined_at'>) =>
  approved_at ? 'approved' : declined_at ? 'declined' : 'pending'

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
  const known = await recordsNamed(context, shortMember, [...new Set(entries.map(({ member_id }) => member_id))])
  const approvers = entries.map((entry): [number, Approver] => {
    const { id, name, user } = known.get(entry.member_id)!
    const status = statusOf(entry)
    return [entry.approval_id, { id, name, user, status, approved: status === 'approved' }]
  })
  return dealt(rows, approvers)
}

export const approvalRecord = record(approvals, { approvers: approversOf })
export type Approval = RecordOf<typeof approvals, typeof approvalRecord.fields>

/** For kinds of records that need approval: `record(expenses, { approval: approvalOf(modelClass.gfExpense) })`. */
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

/** A field that is worked out from the record's `approval`, which must be described before it. */
export const ofApproval =
  <V>(read: (approval: Approval | null) => V): Field<V> =>
  (_context, _rows, records) =>
    records.map(({ approval }) => read(approval))

export const approverList = ofApproval(approval => approval?.approvers ?? [])
export const approvedAt = ofApproval(approval => approval?.approved_at ?? null)

const enough = (approvers: { approved_at: Date | null }[], all: boolean) =>
  approvers.length > 0 &&
  (all ? approvers.every(entry => entry.approved_at) : approvers.some(entry => entry.approved_at))

/**
 * Stores whether the record now counts as approved or declined, and since when. When it becomes approved, an event is
 * raised. It counts as declined if it can be approved only after an approver changes his mind.
 */
const settle = async (context: Context, before: ApprovalRow) => {
  const { db } = context
  const { id, is_multi_approval: all } = before
  const approved = enough(await entriesOf(context, id), all)
  const due = await dueEntries(context, before)
  const hasDeclined = (entry: Entry) => statusOf(entry) === 'declined'
  const declined = due.length > 0 && (all ? due.some(hasDeclined) : due.every(hasDeclined))

  const status = approved ? 'approved' : declined ? 'declined' : 'pending'
  if (status === statusOf(before)) return approved
  const since = (name: string) => (status === name ? now(context) : null)
  await db
    .update(approvals)
    .set({ approved_at: since('approved'), declined_at: since('declined') })
    .where(eq(approvals.id, id))
  if (status !== 'pending')
    await raise(context, {
      name: status,
      table: approvals,
      record: (await approvalRecord.find(context, id))!,
      before,
    })
  return approved
}

export const ofRecord = (type: string, id: number) =>
  and(eq(approvals.approvable_type, type), eq(approvals.approvable_id, id))

/** The ids of the approved records of a kind, for use in a condition. `when` limits the time of the approval. */
export const approvedRecords = ({ db }: Context, type: string, when: SQL = isNotNull(approvals.approved_at)) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .where(and(eq(approvals.approvable_type, type), when))

/** The same for records that an approver has declined. */
export const declinedRecords = (context: Context, type: string) =>
  approvedRecords(context, type, isNotNull(approvals.declined_at))

/**
 * The ids of the records of a kind that the caller has to approve, for use in a condition. Programs approve nothing.
 */
export const recordsToApprove = ({ db, member, api_client }: Caller, type: string) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .innerJoin(approvalApprovers, eq(approvalApprovers.approval_id, approvals.id))
    .where(and(eq(approvals.approvable_type, type), eq(approvalApprovers.member_id, api_client ? 0 : member!.id)))

/** For the `get` of a resource: whoever has to approve a record can read it, even without the app and the right that others need. */
export const readByApprovers =
  (type: string) =>
  (endpoint: Endpoint): Endpoint => {
    const app = ['common' as const, ...[endpoint.app ?? appOfPath(endpoint.path) ?? []].flat()]
    const answer: Endpoint['answer'] = async context => {
      const refusal = refusalOf(context, endpoint)
      const asked = refusal ? await recordsToApprove(context, type) : []
      if (refusal && !asked.some(({ id }) => id === asId(context.params.id))) throw refusal
      return endpoint.answer(context)
    }
    return { ...endpoint, app, can: undefined, answer }
  }

export const entriesOf = ({ db }: Context, approval_id: number) =>
  db
    .select()
    .from(approvalApprovers)
    .where(eq(approvalApprovers.approval_id, approval_id))
    .orderBy(asc(approvalApprovers.position))

const dueEntries = async (context: Context, approval: ApprovalRow) => {
  const open = (await entriesOf(context, approval.id)).filter(entry => !entry.approved_at)
  const inTurns = takesTurns(approval, await settingValue(context, 'shared', 'approval_multi_method'))
  return inTurns ? open.slice(0, 1) : open
}

/** The members who can approve now: all who have not yet, or only the first of them if there is an order. */
export const dueApprovers = async (context: Context, approval: ApprovalRow) =>
  (await dueEntries(context, approval)).map(({ member_id }) => member_id)

/** The fields that make a line of a quotation or order a different one. All its other fields follow from these. */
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

interface Agreement<Row> {
  /**
   * What an approver is shown: columns, lists of lines, and what `saved` tells of other tables. Whoever changes any of it
   * asks all approvers again. Everything else is free.
   */
  agreed: readonly string[]
  /** The fields of its lines that count. The others follow from these. */
  ofLines?: readonly string[]
  /** While this holds, nobody changes what is agreed. */
  isClosed?(row: Row, context: Context): boolean
  /** The members whose own record it is. None of them approves it, except the owner of the company. */
  own(row: Row, context: Context): (number | null)[] | Promise<(number | null)[]>
  /** For records that have their approval in a column of their own, and are approved by right. */
  byRight?: {
    isApproved(row: Row, context: Context): boolean | Promise<boolean>
    /** The values that take the approval back. */
    withdrawn: Partial<Row>
    may(context: Context): boolean
  }
}

interface Approvable extends Agreement<any> {
  table: PgTable
}

/** All kinds of records that people approve, by the names of their classes. */
export const approvable = new Map<string, Approvable>()

/**
 * Says what is agreed when records of this table are approved. The rest follows for every way in which they change: the
 * approvers are asked again, an approved record is deleted only by somebody who may approve it, nobody approves his own, and
 * whoever is asked may read it.
 */
export const defineApproval = <T extends PgTable & { id: PgColumn }>(
  table: T,
  agreement: Agreement<T['$inferSelect']>,
) => {
  const type = kindOf(table)
  approvable.set(type, { ...agreement, table })
  if (agreement.byRight || !tables.get(table)?.model) return
  showsRecords({
    table,
    endpoint: { ...get(`approvals/${type}`, () => undefined), app: 'common' },
    scope: async (context, purpose) =>
      purpose === 'update' ? sql`false` : inArray(table.id, recordsToApprove(context, type)),
    mayChange: () => false,
  })
}

const isAgreed = ({ agreed, ofLines = termsOfLine }: Approvable, place: string) => {
  const [name, , field] = place.split('.')
  return agreed.includes(name) && (!field || ofLines.includes(field))
}

/** The members who may not approve this record, because it is their own. */
const ownersOf = async (context: Context, kind: Approvable | undefined, row: AnyRow | undefined) => {
  const ids = kind && row ? (await kind.own(row, context)).filter(id => id !== null) : []
  if (!ids.length) return []
  const { db } = context
  return idsOf(
    await db
      .select({ id: members.id })
      .from(members)
      .where(and(inArray(members.id, ids), eq(members.is_owner, false))),
  ) as number[]
}

const ownersOfRecord = async (context: Context, type: string, id: number) => {
  const kind = approvable.get(type)
  if (!kind) return []
  const [row] = await context.db
    .select()
    .from(kind.table)
    .where(eq(getTableColumns(kind.table).id, id))
  return ownersOf(context, kind, row)
}

const mayApprove = async (context: Context, kind: Approvable, row: AnyRow) => {
  const { member, api_client } = context
  if (api_client) return false
  if (!member || member.is_owner) return true
  if ((await ownersOf(context, kind, row)).includes(member.id)) return false
  if (kind.byRight) return kind.byRight.may(context)
  const asked = recordsToApprove(context, kindOf(kind.table))
  return (await asked).some(({ id }) => id === row.id)
}

/** Refuses the approval of one's own record. Programs approve nothing, though their records are the owner's. */
export const refuseOwn = async (context: Context, type: string, id: number) => {
  if (context.api_client) throw new Refusal(403, texts.not_by_programs)
  if ((await ownersOfRecord(context, type, id)).includes(context.member!.id)) throw new Refusal(403, texts.own_record)
}

/** Before approved records are deleted. Where their resource deletes them, this runs by itself. */
export const refuseRemoval = async (context: Context, table: PgTable, row: AnyRow) => {
  const type = kindOf(table)
  const kind = approvable.get(type)
  if (!kind) return
  const approval = kind.byRight ? undefined : await held(context, type, row.id)
  const isApproved = kind.byRight ? await kind.byRight.isApproved(row, context) : Boolean(approval?.approved_at)
  if (isApproved && !(await mayApprove(context, kind, row))) throw new Refusal(403, texts.approved_stays)
  if (approval) await context.db.delete(approvals).where(eq(approvals.id, approval.id))
}

guardChanges(async (context, { table, before, after, changes, sent = {} }) => {
  const type = kindOf(table)
  const kind = approvable.get(type)
  if (!kind) return
  if (!after) return refuseRemoval(context, table, before)
  const isOther = Object.keys(changes).some(place => isAgreed(kind, place))
  if (isOther && kind.isClosed?.(before, context)) throw new Refusal(403, texts.in_approval)
  if (!kind.byRight) return isOther ? withdrawApprovals(context, type, after.id) : undefined

  const { isApproved, withdrawn } = kind.byRight
  if (!(await isApproved(after, context))) return
  if (!(await isApproved(before, context))) return refuseOwn(context, type, after.id)
  // Whoever may approve the record and sends it as approved has approved the change.
  const isConfirmed = Object.keys(withdrawn).some(name => sent[name]) && (await mayApprove(context, kind, after))
  if (!isOther || isConfirmed) return
  await context.db
    .update(table)
    .set(withdrawn)
    .where(eq(getTableColumns(table).id, after.id))
  Object.assign(after, withdrawn)
})

onRecordEvent(async (context, { name, table, record }) => {
  const kind = name === 'created' ? approvable.get(kindOf(table)) : undefined
  if (context.member && (await kind?.byRight?.isApproved(record, context)))
    await refuseOwn(context, kindOf(table), record.id)
})

type Ask = (context: Context, id: number, members: number[]) => Promise<unknown>

const askers = new Map<string, Ask>()

/** Sets how members are told that a record of this kind waits for their approval. */
export const askForApproval = (type: string, ask: Ask) => void askers.set(type, ask)

/** Changes the approvers. Decisions that were already made stay. */
const setApprovers = async ({ db }: Context, approval_id: number, wanted: number[]) => {
  const former = await db.delete(approvalApprovers).where(eq(approvalApprovers.approval_id, approval_id)).returning()
  const entries = wanted.map((member_id, position) => {
    const { approved_at, declined_at } = former.find(entry => entry.member_id === member_id) ?? {}
    return { approval_id, member_id, position, approved_at, declined_at }
  })
  if (entries.length) await db.insert(approvalApprovers).values(entries)
}

/**
 * Removes approvers who cannot approve any more: they have left the company or are suspended, or the record is now their own.
 * What they have decided stays.
 */
const dropLeavers = async (context: Context, approval: ApprovalRow) => {
  const { id, is_multi_approval, approvable_type, approvable_id } = approval
  const { db } = context
  const entries = await entriesOf(context, id)
  if (enough(entries, is_multi_approval)) return
  const active = idsOf(await db.select({ id: members.id }).from(members).where(activeMembers))
  const own = await ownersOfRecord(context, approvable_type, approvable_id)
  const staying = entries.filter(
    entry => statusOf(entry) !== 'pending' || (active.includes(entry.member_id) && !own.includes(entry.member_id)),
  )
  if (staying.length === entries.length) return
  const wanted = new Set(staying.map(({ member_id }) => member_id))
  if (staying.every(({ approved_at }) => approved_at)) wanted.add(await standIn(context))
  await setApprovers(context, id, [...wanted])
}

/**
 * Call it after the approvers have changed. It updates the approval's state, and asks the approvers whose turn has
 * come.
 */
export const moveOn = async (context: Context, approval: ApprovalRow, asked: number[]) => {
  await dropLeavers(context, approval)
  const ask = askers.get(approval.approvable_type)
  if ((await settle(context, approval)) || !ask) return
  const newlyDue = (await dueApprovers(context, approval)).filter(id => !asked.includes(id))
  if (newlyDue.length) await ask(context, approval.approvable_id, newlyDue)
}

/** Reads the approvers that a form names. A member can choose neither himself nor those whose own record it is. */
const readApprovers = async (context: Context, given: unknown, former: number[], own: number[]) => {
  // A program acts for the owner, but is not the one whom it asks.
  const member = context.api_client ? undefined : context.member
  const wanted = [...new Set(asIds(given))].filter(id => !(own.includes(id) && former.includes(id)))
  if (wanted.some(id => own.includes(id))) throw invalid({ approvers_ids: texts.own_record })
  const known = await shortMember.select(context, inArray(shortMember.table.id, [0, ...wanted]))
  if (known.length < wanted.length) throw invalid({ approvers_ids: 'missing_record' })
  if (member && wanted.includes(member.id) && !former.includes(member.id)) throw invalid({ approvers_ids: 'wrong' })
  return wanted
}

/**
 * Refuses to take approvers off, or to let one of several be enough. Only somebody who approves the record may do that, and
 * whoever has entered it until the first of them decides.
 */
const refuseLowering = async (context: Context, before: ApprovalRow, wanted: number[] | undefined, all: boolean) => {
  const entries = await entriesOf(context, before.id)
  const lowers =
    (wanted && entries.some(({ member_id }) => !wanted.includes(member_id))) ||
    (before.is_multi_approval && !all && entries.length > 1)
  const { member, api_client } = context
  if (!lowers || !member || (member.is_owner && !api_client)) return
  const own = await ownersOfRecord(context, before.approvable_type, before.approvable_id)
  // What a program has entered is the owner's.
  const isOwn = Boolean(api_client) || own.includes(member.id)
  const isAsked = entries.some(({ member_id }) => member_id === member.id)
  const isUndecided = entries.every(entry => statusOf(entry) === 'pending')
  if (isOwn ? !isUndecided : !isAsked) throw invalid({ approvers_ids: texts.asked_stay })
}

const held = async ({ db }: Context, type: string, id: number): Promise<ApprovalRow | undefined> =>
  (await db.select().from(approvals).where(ofRecord(type, id)).for('update'))[0]

const store = async (
  context: Context,
  terms: typeof approvals.$inferInsert,
  approvers: number[] | undefined,
  before: ApprovalRow | undefined,
) => {
  const { db } = context
  const asked = before ? await dueApprovers(context, before) : []
  const [approval] = before
    ? await db.update(approvals).set(terms).where(eq(approvals.id, before.id)).returning()
    : await db.insert(approvals).values(terms).returning()
  if (approvers) await setApprovers(context, approval.id, approvers)
  await moveOn(context, approval, asked)
}

/**
 * Gives a record without approvers those of the cycle for its kind; later saves do not change them. If there is no
 * cycle, the record gets the `approvers_ids` and `is_multi_approval` that its form sends.
 */
export const saveApproval = async (context: Context, type: string, id: number, body: Context['body']) => {
  const before = await held(context, type, id)
  if (before?.cycle_id) return
  const former = before ? (await entriesOf(context, before.id)).map(({ member_id }) => member_id) : []
  const cycle = former.length ? undefined : await cycleFor(context, type)
  const { approvers_ids, is_multi_approval: all } = body
  if (!cycle && approvers_ids === undefined && all === undefined) return

  const terms = cycle
    ? { cycle_id: cycle.id, method: cycle.method, is_multi_approval: cycle.is_multiple }
    : { is_multi_approval: all === undefined ? Boolean(before?.is_multi_approval) : isTruthy(all) }
  const own = await ownersOfRecord(context, type, id)
  const approvers =
    cycle?.approvers ??
    (approvers_ids === undefined ? undefined : await readApprovers(context, approvers_ids, former, own))
  if (before && !cycle) await refuseLowering(context, before, approvers, terms.is_multi_approval)
  await store(context, { ...terms, approvable_type: type, approvable_id: id }, approvers, before)
}

/**
 * For kinds of records where the app chooses the approvers, and not a form or cycle. All of them must approve, in any
 * order. If the app finds none, the owner approves.
 */
export const nameApprovers = async (context: Context, type: string, id: number, found: number[]) => {
  const before = await held(context, type, id)
  const terms = { approvable_type: type, approvable_id: id, named_by_app: true, is_multi_approval: true }
  const approvers = found.length ? [...new Set(found)] : [await standIn(context)]
  await store(context, { ...terms, method: 'mass' }, approvers, before)
}

/** The approved or declined content has changed, so all approvers must decide again. */
export const withdrawApprovals = async (context: Context, type: string, id: number) => {
  const approval = await held(context, type, id)
  if (!approval) return
  const asked = statusOf(approval) === 'pending' ? await dueApprovers(context, approval) : []
  await context.db
    .update(approvalApprovers)
    .set({ approved_at: null, declined_at: null })
    .where(eq(approvalApprovers.approval_id, approval.id))
  await moveOn(context, approval, asked)
}

/** Calls those who had to wait for their turn, once the company has no order any more. */
export const callEverybody = async (context: Context) => {
  const waiting = and(isNull(approvals.approved_at), isNull(approvals.declined_at))
  for (const approval of await context.db.select().from(approvals).where(waiting).orderBy(approvals.id).for('update')) {
    const open = (await entriesOf(context, approval.id)).filter(entry => !entry.approved_at)
    if (takesTurns(approval, 'order') && !takesTurns(approval, 'any'))
      await moveOn(
        context,
        approval,
        open.slice(0, 1).map(({ member_id }) => member_id),
      )
  }
}

/** Removes a member who has left or is suspended from all approvals that wait for him, so that they can continue. */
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
