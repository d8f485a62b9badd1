import { and, eq, gt, lt, notLike, or, sql } from 'drizzle-orm'
import { takeTurns, transaction, type Context } from '../../core/context'
import { networkOf } from '../../core/network'
import { Refusal } from '../../core/refusal'
import { loginAddresses, loginAttempts, users } from './tables'

const period = 15 * 60_000
/**
 * Guesses from other addresses must not lock the owner out, so an account allows many more attempts than a single
 * address.
 */
export const ofGuesses = { both: 10, address: 50, subject: 200 }
/**
 * Counts what visitors send. An office or mobile network shares one address, so forms sent from there must not use up
 * its logins.
 */
const visits = 'visits'
const ofVisits = 100

/** If somebody has recently logged in from an address, only his own failures count there, not those of his office. */
const ofAcquaintances = { both: 10, address: Infinity, subject: Infinity }
const acquaintedFor = 30 * 24 * 3_600_000

/** The limits for somebody who claims to be this user. */
export const limitsOf = (context: Context, email: string) =>
  transaction(context, async ({ db }) => {
    const lately = gt(loginAddresses.last_used_at, new Date(Date.now() - acquaintedFor))
    const known = await db
      .select({ id: users.id })
      .from(users)
      .innerJoin(loginAddresses, eq(loginAddresses.user_id, users.id))
      .where(and(eq(users.email, email), eq(loginAddresses.address, networkOf(context)), lately))
    return known.length ? ofAcquaintances : ofGuesses
  })

export const rememberAddress = async (context: Context, user_id: number) => {
  const { db } = context
  const last_used_at = new Date()
  await db.delete(loginAddresses).where(lt(loginAddresses.last_used_at, new Date(Date.now() - acquaintedFor)))
  await db
    .insert(loginAddresses)
    .values({ user_id, address: networkOf(context), last_used_at })
    .onConflictDoUpdate({
      target: [loginAddresses.tenant_id, loginAddresses.user_id, loginAddresses.address],
      set: { last_used_at },
    })
}

const fromHere = (context: Context, subject: string) =>
  and(eq(loginAttempts.subject, subject), eq(loginAttempts.address, networkOf(context)))

/**
 * Counts an attempt before it is checked, in a separate transaction. So simultaneous attempts count too, and a refusal
 * cannot undo the count.
 */
export const countAttempt = (context: Context, subject: string, most = ofGuesses) =>
  transaction(context, async inside => {
    const { db } = inside
    const address = networkOf(inside)
    await takeTurns(inside, subject)
    await takeTurns(inside, `attempts from ${address}`)
    await db.delete(loginAttempts).where(lt(loginAttempts.created_at, new Date(Date.now() - period)))
    const [made] = await db
      .select({
        both: sql<number>`count(*) filter (where ${fromHere(inside, subject)})`,
        subject: sql<number>`count(*) filter (where ${eq(loginAttempts.subject, subject)})`,
        address: sql<number>`count(*) filter (where ${and(eq(loginAttempts.address, address), notLike(loginAttempts.subject, `${visits}%`))})`,
      })
      .from(loginAttempts)
      .where(or(eq(loginAttempts.subject, subject), eq(loginAttempts.address, address)))
    if (made.both >= most.both || made.subject >= most.subject || made.address >= most.address)
      throw new Refusal(429, 'too_many_attempts')
    await db.insert(loginAttempts).values({ subject, address })
  })

/** Limits what one address may send, in total or through one link. */
export const countVisit = (context: Context, link = '', most = ofVisits) =>
  countAttempt(context, visits + link, { both: most, address: Infinity, subject: Infinity })

export const forgetAttempts = (context: Context, subject: string) =>
  context.db.delete(loginAttempts).where(fromHere(context, subject))
