import { and, eq, gt, lt, notLike, or, sql } from 'drizzle-orm'
import { takeTurns, transaction, type Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { loginAddresses, loginAttempts, users } from './tables'

const period = 15 * 60_000
/** A stranger's guesses must not lock the owner out, so an account alone bears far more than one address may try. */
const ofGuesses = { both: 10, address: 50, subject: 200 }
/** What visitors send. An office or a mobile network shares one address, and its forms must not use up its logins. */
const visits = 'visits'
const ofVisits = 100

/** Whoever has lately logged in from an address answers there for his own failures, not for those of his office. */
const ofAcquaintances = { both: 10, address: Infinity, subject: Infinity }
const acquaintedFor = 30 * 24 * 3_600_000

/** The limits of somebody who says that he is this user. */
export const limitsOf = (context: Context, email: string) =>
  transaction(context, async ({ db, address }) => {
    const lately = gt(loginAddresses.last_used_at, new Date(Date.now() - acquaintedFor))
    const known = await db
      .select({ id: users.id })
      .from(users)
      .innerJoin(loginAddresses, eq(loginAddresses.user_id, users.id))
      .where(and(eq(users.email, email), eq(loginAddresses.address, address), lately))
    return known.length ? ofAcquaintances : ofGuesses
  })

export const rememberAddress = async ({ db, address }: Context, user_id: number) => {
  const last_used_at = new Date()
  await db.delete(loginAddresses).where(lt(loginAddresses.last_used_at, new Date(Date.now() - acquaintedFor)))
  await db
    .insert(loginAddresses)
    .values({ user_id, address, last_used_at })
    .onConflictDoUpdate({
      target: [loginAddresses.tenant_id, loginAddresses.user_id, loginAddresses.address],
      set: { last_used_at },
    })
}

const fromHere = ({ address }: Context, subject: string) =>
  and(eq(loginAttempts.subject, subject), eq(loginAttempts.address, address))

/**
 * Counts an attempt before it is judged and in a transaction of its own: attempts made at the same time count too,
 * and a refused request cannot undo its count.
 */
export const countAttempt = (context: Context, subject: string, most = ofGuesses) =>
  transaction(context, async inside => {
    const { db, address } = inside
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

/** What one address may send, in all or with one link. */
export const countVisit = (context: Context, link = '', most = ofVisits) =>
  countAttempt(context, visits + link, { both: most, address: Infinity, subject: Infinity })

export const forgetAttempts = (context: Context, subject: string) =>
  context.db.delete(loginAttempts).where(fromHere(context, subject))
