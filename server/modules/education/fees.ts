import { lecturerFee } from '@contract/education'
import { modelClass } from '@contract/models'
import { and, eq, gt, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { rowsOf } from '../../core/database'
import { now } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import { holdBooks } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { definePayable, paidOutOn } from '../payments'
import { shortSession } from './record'
import { lecturers, sessions, type LecturerRow, type SessionRow } from './tables'
import { texts } from './texts'

export const sessionReference = (id: number) => ({ type: modelClass.lmsSession, id })

/** Somebody who manages only his own sessions also teaches them, and must not pay himself. */
const paying = { app: 'lms', can: 'lms_modify_sessions_all' } as const

const isLecturer = async ({ db, member }: Context, lecturer_id: number | null) =>
  Boolean(lecturer_id && member && !member.is_owner) &&
  (await db.$count(lecturers, and(eq(lecturers.id, lecturer_id!), eq(lecturers.member_id, member!.id)))) > 0

type Taught = Pick<SessionRow, 'lecturer_id' | 'starts_at' | 'fee'>

/** Once a session has begun, its lecturer earns by it. So he neither enters it himself nor makes it longer. */
export const refuseOwnFee = async (context: Context, session: Taught, before?: Taught) => {
  const earned = async (row?: Taught) =>
    row && row.starts_at <= now(context) && (await isLecturer(context, row.lecturer_id)) ? row.fee : 0
  if ((await earned(session)) > (await earned(before))) throw new Refusal(403, 'own_earnings')
}

// For a session the company owes its lecturer a fee. Without a lecturer it owes nothing.
definePayable(
  modelClass.lmsSession,
  async (context, id) => {
    const [session] = await context.db.select().from(sessions).where(eq(sessions.id, id))
    return (
      session && {
        state: 'open',
        total: session.fee,
        currency: await baseCurrency(context),
        rate: 1,
        account: 'general',
        branch_id: session.branch_id,
        date: session.starts_at,
        name: session.name,
      }
    )
  },
  {
    key: 'lms_sessions',
    category: texts.session_payments,
    access: paying,
    viewing: paying,
    record: () => shortSession as never,
    async checkPayer(context, id) {
      const [{ lecturer_id }] = await context.db.select().from(sessions).where(eq(sessions.id, id))
      if (await isLecturer(context, lecturer_id)) throw new Refusal(403, 'own_earnings')
    },
  },
)

const paid = paidOutOn(modelClass.lmsSession, sql`lms_sessions.id`)

/** Also prevents payments until this transaction has ended. */
export const isPaidFor = async (context: Context, id: number) => {
  await holdBooks(context)
  return (await context.db.$count(sessions, and(eq(sessions.id, id), sql`${paid} > 0`))) > 0
}

type Timed = Pick<SessionRow, 'starts_at' | 'ends_at'>
type Cost = Pick<SessionRow, 'cost_type' | 'cost_amount'>

/** The columns of a session about its lecturer's fee, for this cost. */
export const feeAt = async (context: Context, { cost_type, cost_amount }: Cost, times: Timed) => ({
  cost_type,
  cost_amount,
  fee:
    cost_type && cost_amount !== null ? lecturerFee({ cost_type, cost_amount }, times, await baseCurrency(context)) : 0,
})

/**
 * Locks the lecturer's cost until this transaction ends. So a change of the cost will also find the session that is
 * being planned.
 */
export const costOf = async ({ db }: Context, lecturer: number | null | undefined): Promise<Cost> =>
  (lecturer ? await db.select().from(lecturers).where(eq(lecturers.id, lecturer)).for('share') : []).at(0) ?? {
    cost_type: null,
    cost_amount: null,
  }

/** A new cost applies to sessions that have not begun and for which nothing has been paid. */
export const renewFees = async (context: Context, lecturer: LecturerRow) => {
  await holdBooks(context)
  const coming = and(eq(sessions.lecturer_id, lecturer.id), gt(sessions.starts_at, now(context)), sql`${paid} = 0`)
  const length = sql`${sessions.ends_at} - ${sessions.starts_at}`
  const lengths = await rowsOf(
    context.db,
    sql<{ seconds: number }>`
    select distinct extract(epoch from ${length})::int as seconds from ${sessions} where ${coming}`,
  )
  for (const { seconds } of lengths) {
    const times = { starts_at: new Date(0), ends_at: new Date(seconds * 1000) }
    await context.db
      .update(sessions)
      .set(await feeAt(context, lecturer, times))
      .where(and(coming, sql`extract(epoch from ${length})::int = ${seconds}`))
  }
}
