import type { ApprovalKind } from '@contract/approvals'
import type { PermissionKey } from '@contract/apps'
import type { ExecutionStatus } from '@contract/employees'
import { and, eq, inArray, not, notInArray, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import type { Purpose } from '../../core/access'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { onRecordEvent } from '../../core/events'
import { readInput } from '../../core/input'
import { one, outside } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { filled, type Words } from '../../core/texts'
import { approveRecord } from '../approvals'
import { defineApproval } from '../approvals/agreement'
import { nameApprovers } from '../approvals/approvers'
import {
  approvalOf,
  approvedRecords,
  declinedRecords,
  approverList,
  ofApproval,
  recordsToApprove,
} from '../approvals/record'
import { askForApproval } from '../approvals/turns'
import { notifyMembers } from '../common/notify'
import { settings } from '../settings/tables'
import { settingValue } from '../settings/values'
import { activeMembers, teamsAbove } from '../team/access'
import { members, teamMembers, teams } from '../team/tables'
import { shortEmployee } from './employees'
import { isHimself, ownEmployees } from './own'
import { employees } from './tables'
import { texts } from './texts'

// Requests of employees: their superiors approve them, and HR then records whether they were carried out.

interface OrderRow {
  id: number
  employee_id: number
  apply_status: ExecutionStatus
  apply_notes: string | null
  starts_at?: Date
  ends_at?: Date
}

type OrderTable = PgTable & { id: PgColumn; employee_id: PgColumn }

interface OrderKind<Term> {
  model: ApprovalKind
  /** With this right somebody can make requests for other employees. */
  forAll: PermissionKey
  /**
   * The fields that were approved, besides the employee. Changing one withdraws the approval, and is refused once the
   * order is executed.
   */
  terms: readonly Term[]
  /** The name of the order in notices to its approvers. */
  name: Words
  /** The component that shows the order when somebody opens such a notice. */
  notice: string
}

/**
 * With this right somebody records whether an approved order was carried out, and which part of a loan has been paid
 * back.
 */
export const executes = 'hr_execute_absences'

/** The members who approve an employee's requests, by the structure of HR. If there is none, the owner approves. */
const approversFor = async (context: Context, employee_id: number) => {
  const { db } = context
  const [employee] = await db.select().from(employees).where(eq(employees.id, employee_id))
  if (!employee?.member_id) return []
  const method = await settingValue(context, 'human-resources', 'approval_method')
  const approving = method === 'root' ? sql`parent_id is null` : sql`height = 1`
  const theirTeams = sql`(select id from ${teamsAbove(employee.member_id, 'hr')} above where ${approving})`
  const found = await db
    .selectDistinct({ id: members.id })
    .from(teamMembers)
    .innerJoin(members, eq(members.id, teamMembers.member_id))
    .where(and(sql`${teamMembers.team_id} in ${theirTeams}`, activeMembers))
    .orderBy(members.id)
  return found.map(({ id }) => id).filter(id => id !== employee.member_id)
}

/** Whether the caller may record what this employee has received or paid back. */
export const executesFor = async (context: Context, employee_id: number) =>
  context.can(executes) && !(await isHimself(context, employee_id))

/** All kinds of orders, for those that still wait when the structure of HR changes. */
const kinds: { table: OrderTable; model: ApprovalKind }[] = []

/**
 * Who has become a superior approves what nobody has decided, and who was one before no longer does. What was declined stays
 * declined.
 */
onRecordEvent(async (context, { table, record }) => {
  const isStructure =
    (table === teams && record.view === 'hr') || (table === settings && record.key === 'approval_method')
  if (!isStructure) return
  for (const { table: orders, model } of kinds) {
    const decided = [approvedRecords(context, model), declinedRecords(context, model)]
    const open = and(...decided.map(ids => notInArray(orders.id, ids)))
    const waiting = context.db.select({ id: orders.id, employee_id: orders.employee_id }).from(orders).where(open)
    for (const { id, employee_id } of (await waiting) as { id: number; employee_id: number }[])
      await nameApprovers(context, model, id, await approversFor(context, employee_id))
  }
})

interface Reader {
  row(context: Context, id: unknown): Promise<{ id: number }>
}

/**
 * The rules that all kinds of orders share. `fields` belong into the record of a kind, all others into its resource.
 */
export const orderKind = <Row extends OrderRow>(
  table: OrderTable,
  { model, forAll, terms, name, notice }: OrderKind<keyof Row & string>,
) => {
  kinds.push({ table, model })
  const own = (context: Context) => inArray(table.employee_id, ownEmployees(context))

  /**
   * An employee can change his own orders until they are approved; after that only the owner can. Orders of others can
   * be changed by members who may make requests for others, or who execute them.
   */
  const changeable = (context: Context): SQL | undefined => {
    if (context.member?.is_owner) return undefined
    const open = notInArray(table.id, approvedRecords(context, model))
    return context.can(forAll, executes) ? or(not(own(context)), open) : and(own(context), open)
  }

  const visible = (context: Context) =>
    context.can(forAll, executes, 'hr_view_others_reports')
      ? undefined
      : or(own(context), inArray(table.id, recordsToApprove(context, model)))

  const scope = (context: Context, purpose: Purpose) => (purpose === 'view' ? visible(context) : changeable(context))

  const isApproved = async ({ db }: Context, id: number) =>
    (await db.$count(table, and(eq(table.id, id), inArray(table.id, approvedRecords({ db } as Context, model))))) > 0

  /** Whether these values change the terms, or these fields. */
  const differs = (values: Readonly<Partial<Row>>, before: Row, ...fields: readonly (keyof Row & string)[]) =>
    (fields.length ? fields : (['employee_id', ...terms] as const)).some(
      field => values[field] !== undefined && !isDeepStrictEqual(values[field], before[field]),
    )

  /**
   * Removes values that the caller may not decide. Returns whether he may set the terms. `changed` says whether terms
   * in other tables have changed.
   */
  const complete = async (context: Context, values: Partial<Row>, before?: Row) => {
    const { can, body } = context
    const drop = (names: readonly (keyof Row)[]) => names.forEach(name => delete values[name])
    const approved = before && (await isApproved(context, before.id))
    if (!can(executes) || !approved) drop(['apply_status', 'apply_notes'])
    else if (differs(values, before, 'apply_status') && (await isHimself(context, before.employee_id)))
      throw new Refusal(403, 'own_earnings')
    if (can(forAll)) {
      Object.assign(values, await readInput(context, table, ['employee_id'], body, { partial: Boolean(before) }))
      return true
    }
    const [employee] = await ownEmployees(context)
    if (before) {
      const maySet = before.employee_id === employee?.id && !approved
      if (!maySet) drop(terms)
      return maySet
    }
    if (!employee) throw invalid({ employee_id: texts.no_employee })
    values.employee_id = employee.id
    return true
  }

  /** If the terms change, the order is no longer executed. Only a declined execution has a reason. */
  const beginAnew = (values: Partial<Row>, before?: Row, changed = false) => {
    if (before && (changed || differs(values, before))) Object.assign(values, { apply_status: 'pending' })
    if ((values.apply_status ?? before?.apply_status) !== 'declined') Object.assign(values, { apply_notes: null })
  }

  /** Refuses a change of terms if the order is already executed. */
  const check = (values: Readonly<Partial<Row>>, before?: Row, changed = false): FieldErrors | undefined => {
    const { starts_at, ends_at } = { ...before, ...values }
    if (starts_at && ends_at && ends_at < starts_at) return { ends_at: 'before_start' }
    if (before?.apply_status === 'approved' && (changed || differs(values, before)))
      throw new Refusal(409, texts.is_executed)
  }

  /** Whoever is a superior now decides on new terms, also if a former one has declined the old ones. */
  const saved = async (context: Context, row: Row, before?: Row) => {
    if (!before || differs(row, before))
      await nameApprovers(context, model, row.id, await approversFor(context, row.employee_id))
  }

  defineApproval(table, {
    agreed: ['employee_id', ...terms, 'scheduled_payments'],
    ofLines: ['amount', 'pay_at'],
    async own(row, { db }) {
      const { employee_id, creator_id = null } = row as unknown as { employee_id: number; creator_id?: number | null }
      const [employee] = await db.select().from(employees).where(eq(employees.id, employee_id))
      return [employee.member_id, creator_id]
    },
  })

  askForApproval(model, (context, id, whom) =>
    notifyMembers(context, whom, {
      body: filled(texts.waits_for_approval, { id, kind: { en: name[0], ar: name[1] } }),
      action: { modal: notice, context: id },
    }),
  )

  return {
    fields: {
      employee: one('employee_id', () => shortEmployee),
      approval: approvalOf(model),
      approvers: approverList,
      is_approved: ofApproval(approval => Boolean(approval?.approved_at)),
      is_of_others: outside(table, changeable),
    },
    scope,
    complete,
    beginAnew,
    check,
    saved,
    /** After a decision, the answer contains the whole order, so that lists are updated. */
    decision: (path: string, orders: Reader, type: { find(context: Context, id: unknown): Promise<unknown> }) =>
      post(
        `${path}/{id}/approve`,
        async context => {
          const { id } = await orders.row(context, context.params.id)
          await approveRecord(context, model, id)
          return done(context, 'updated', await type.find(context, id))
        },
        { for: 'person' },
      ),
  }
}
