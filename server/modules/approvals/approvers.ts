import type { ApprovalKind } from '@contract/approvals'
import { eq, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import { invalid } from '../../core/refusal'
import { isTruthy } from '@contract/values'
import { shortMember } from '../team/members'
import { ownersOfRecord } from './agreement'
import { cycleFor, standIn } from './cycles'
import { type ApprovalRow, entriesOf, held, statusOf } from './record'
import { approvals } from './tables'
import { texts } from './texts'
import { dueApprovers, moveOn, setApprovers } from './turns'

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
export const saveApproval = async (context: Context, type: ApprovalKind, id: number, body: Context['body']) => {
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
export const nameApprovers = async (context: Context, type: ApprovalKind, id: number, found: number[]) => {
  const before = await held(context, type, id)
  const terms = { approvable_type: type, approvable_id: id, named_by_app: true, is_multi_approval: true }
  const approvers = found.length ? [...new Set(found)] : [await standIn(context)]
  await store(context, { ...terms, method: 'mass' }, approvers, before)
}
