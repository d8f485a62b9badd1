import { and, eq, gt, lt, notExists, sql } from 'drizzle-orm'
import { randomInt } from 'node:crypto'
import type { Context } from '../../core/context'
import { networkOf } from '../../core/network'
import { deliveryStatus, outbox } from '../../core/outbox'
import { tenantAddress } from '../../settings'
import { authCodes } from './tables'
import { hashToken, newToken } from './tokens'

const minutes = { password: 60, invitation: 7 * 24 * 60, second_factor: 10, transfer: 15, captcha: 10 }
const mostTries = 5

type Purpose = keyof typeof minutes

export const issueCode = async (
  { db }: Context,
  purpose: Purpose,
  user_id?: number,
  code = newToken(),
  origin: Partial<Pick<typeof authCodes.$inferInsert, 'asked_by' | 'outbox_id'>> = {},
) => {
  const now = Date.now()
  await db.delete(authCodes).where(lt(authCodes.expires_at, new Date(now)))
  await db.insert(authCodes).values({
    purpose,
    user_id,
    code_hash: hashToken(code),
    ...origin,
    expires_at: new Date(now + minutes[purpose] * 60_000),
  })
  return code
}

const valid = (purpose: Purpose) => and(eq(authCodes.purpose, purpose), gt(authCodes.expires_at, new Date()))

/** How many codes of this kind a user could use now, without those whose mail could not leave. */
export const countCodes = ({ db }: Context, purpose: Purpose, user_id: number) => {
  const lost = db
    .select()
    .from(outbox)
    .where(and(eq(outbox.id, authCodes.outbox_id), eq(deliveryStatus, 'fail')))
  return db.$count(authCodes, and(valid(purpose), eq(authCodes.user_id, user_id), notExists(lost)))
}

/** Looks up a code and deletes it. Returns nothing if there is no such code. */
export const takeCode = async ({ db }: Context, purpose: Purpose, code: unknown) => {
  const [taken] = await db
    .delete(authCodes)
    .where(and(valid(purpose), eq(authCodes.code_hash, hashToken(String(code)))))
    .returning()
  return taken
}

/** Programs do not name their browser. */
const browserOf = (context: Context) => hashToken(context.header('client-browser') || networkOf(context))

/**
 * Only the browser in which the password was entered can try its code. Otherwise a stranger, who needs nothing but the
 * user's id, would use up the tries.
 */
const ofBrowser = (context: Context, user_id: number) =>
  and(
    eq(authCodes.purpose, 'second_factor'),
    eq(authCodes.user_id, user_id),
    eq(authCodes.asked_by, browserOf(context)),
  )

/** A code of six digits for the user who has just entered the right password. It replaces an older one. */
export const issueLoginCode = async (context: Context, user_id: number) => {
  await context.db.delete(authCodes).where(ofBrowser(context, user_id))
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  return issueCode(context, 'second_factor', user_id, code, { asked_by: browserOf(context) })
}

/**
 * Whether the code is right. Undefined if none is awaited, or no more tries are left. Every attempt counts. So do not call it in
 * a transaction that a wrong code would roll back.
 */
export const takeLoginCode = async (context: Context, user_id: number, code: unknown) => {
  const { db } = context
  const [due] = await db
    .update(authCodes)
    .set({ tries: sql`${authCodes.tries} + 1` })
    .where(and(valid('second_factor'), ofBrowser(context, user_id), lt(authCodes.tries, mostTries)))
    .returning()
  if (!due) return undefined
  if (due.code_hash !== hashToken(String(code))) return false
  await db.delete(authCodes).where(eq(authCodes.id, due.id))
  return true
}

/** An address that logs its first visitor in as this user. For mails that lead directly to a record. */
export const transferLink = async (context: Context, user: { id: number }) =>
  tenantAddress(context, `/auth/session-transfer?__auth_token=${await issueCode(context, 'transfer', user.id)}`)
