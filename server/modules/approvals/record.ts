import type { ApprovalKind } from '@contract/approvals'
import { appOfPath } from '@contract/apps'
import { and, asc, eq, inArray, isNotNull, type SQL } from 'drizzle-orm'
import type { Caller, Context } from '../../core/context'
import { type Endpoint, refusalOf } from '../../core/endpoint'
import { asId } from '../../core/query'
import { dealt, type Field, record, type RecordOf, recordsNamed } from '../../core/record'
import { shortMember, type ShortMember } from '../team/members'
import { approvalApprovers, approvals } from './tables'

export type ApprovalRow = typeof approvals.$inferSelect

export interface Approver {
  id: number
  name: string
  user: ShortMember['user']
  status: 'pending' | 'approved' | 'declined'
  approved: boolean
}

export type Entry = typeof approvalApprovers.$inferSelect

export const statusOf = ({ approved_at, declined_at }: Pick<Entry, 'approved_at' | 'declined_at'>) =>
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

/** For kinds of records that need approval: `record(contracts, { approval: approvalOf(modelClass.crmContract) })`. */
export const approvalOf =
  (type: ApprovalKind): Field<Approval | null> =>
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

export const ofRecord = (type: ApprovalKind, id: number) =>
  and(eq(approvals.approvable_type, type), eq(approvals.approvable_id, id))

/** The ids of the approved records of a kind, for use in a condition. `when` limits the time of the approval. */
export const approvedRecords = ({ db }: Context, type: ApprovalKind, when: SQL = isNotNull(approvals.approved_at)) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .where(and(eq(approvals.approvable_type, type), when))

/** The same for records that an approver has declined. */
export const declinedRecords = (context: Context, type: ApprovalKind) =>
  approvedRecords(context, type, isNotNull(approvals.declined_at))

/**
 * The ids of the records of a kind that the caller has to approve, for use in a condition. Programs approve nothing.
 */
export const recordsToApprove = ({ db, member, api_client }: Caller, type: ApprovalKind) =>
  db
    .select({ id: approvals.approvable_id })
    .from(approvals)
    .innerJoin(approvalApprovers, eq(approvalApprovers.approval_id, approvals.id))
    .where(and(eq(approvals.approvable_type, type), eq(approvalApprovers.member_id, api_client ? 0 : member!.id)))

/** For the `get` of a resource: whoever has to approve a record can read it, even without the app and the right that others need. */
export const readByApprovers =
  (type: ApprovalKind) =>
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

export const held = async ({ db }: Context, type: ApprovalKind, id: number): Promise<ApprovalRow | undefined> =>
  (await db.select().from(approvals).where(ofRecord(type, id)).for('update'))[0]
