import { and, eq, lt, ne, or, sql } from 'drizzle-orm'
import { takeTurns, transaction, type Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { loginAttempts } from './tables'

const period = 15 * 60_000
/** A stranger's guesses must not lock the owner out, so an account alone bears far more than one address may try. */
const ofGuesses = { both: 10, address: 50, subject: 200 }
/** What visitors send. An office or a mobile network shares one address, and its forms must not use up its logins. */
const visits = 'visits'
const ofVisits = { both: 100, address: Infinity, subject: Infinity }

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
        address: sql<number>`count(*) filter (where ${and(eq(loginAttempts.address, address), ne(loginAttempts.subject, visits))})`,
      })
      .from(loginAttempts)
      .where(or(eq(loginAttempts.subject, subject), eq(loginAttempts.address, address)))
    if (made.both >= most.both || made.subject >= most.subject || made.address >= most.address)
      throw new Refusal(429, 'too_many_attempts')
    await db.insert(loginAttempts).values({ subject, address })
  })

export const countVisit = (context: Context) => countAttempt(context, visits, ofVisits)

export const forgetAttempts = (context: Context, subject: string) =>
  context.db.delete(loginAttempts).where(fromHere(context, subject))
