import type { ApprovalKind } from '@contract/approvals'
import { and, eq, getTableColumns, inArray, sql } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf, tables } from '../../core/columns'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { type AnyRow, idsOf } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { showsRecords } from '../../core/visible-record'
import { members } from '../team/tables'
import { recordsToApprove } from './record'
import { texts } from './texts'

interface Agreement<Row> {
  /**
   * What an approver is shown: columns, lists of lines, and what `saved` tells of other tables. Whoever changes any of it
   * asks all approvers again. Everything else is free.
   */
  agreed: readonly string[]
  /** The fields of its lines that count, if the others follow from these. */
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
  /** Records that are approved by right have no approvers, and are of other kinds. */
  type: ApprovalKind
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
  const type = kindOf(table) as ApprovalKind
  approvable.set(type, { ...agreement, type, table })
  if (agreement.byRight || !tables.get(table)?.model) return
  showsRecords({
    table,
    endpoint: { ...get(`approvals/${type}`, () => undefined), app: 'common' },
    scope: async (context, purpose) =>
      purpose === 'update' ? sql`false` : inArray(table.id, recordsToApprove(context, type)),
    mayChange: () => false,
  })
}

export const isAgreed = ({ agreed, ofLines }: Approvable, place: string) => {
  const [name, , field] = place.split('.')
  return agreed.includes(name) && (!field || !ofLines || ofLines.includes(field))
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

export const ownersOfRecord = async (context: Context, type: string, id: number) => {
  const kind = approvable.get(type)
  if (!kind) return []
  const [row] = await context.db
    .select()
    .from(kind.table)
    .where(eq(getTableColumns(kind.table).id, id))
  return ownersOf(context, kind, row)
}

export const mayApprove = async (context: Context, kind: Approvable, row: AnyRow) => {
  const { member, api_client } = context
  if (api_client) return false
  if (!member || member.is_owner) return true
  if ((await ownersOf(context, kind, row)).includes(member.id)) return false
  if (kind.byRight) return kind.byRight.may(context)
  const asked = recordsToApprove(context, kind.type)
  return (await asked).some(({ id }) => id === row.id)
}

/** Refuses the approval of one's own record. Programs approve nothing, though their records are the owner's. */
export const refuseOwn = async (context: Context, type: string, id: number) => {
  if (context.api_client) throw new Refusal(403, texts.not_by_programs)
  if ((await ownersOfRecord(context, type, id)).includes(context.member!.id)) throw new Refusal(403, texts.own_record)
}
