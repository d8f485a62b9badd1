import { modelClass } from '@contract/models'
import { minorUnits } from '@contract/money'
import { and, eq, ne, sql } from 'drizzle-orm'
import { among, kindOf } from '../../core/columns'
import { beforeCommit, type Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { holdBooks, type AccountRow } from './accounts'
import { debit, fromMinor, restTo } from './lines'
import { post, unpost } from './post'
import { accounts, journalLines, journals } from './tables'

type Line = typeof journalLines.$inferSelect
export type MovedLine = Pick<Line, 'account_id' | 'date' | 'currency_code'>

/** Money in a foreign currency, in minor units: how much there is, and what it is worth in the company's currency. */
interface Held {
  amount: number
  worth: number
}

/**
 * What the foreign money of one journal is worth on an account. Money comes in at its own worth. It leaves at what the
 * account's money is worth on average, and the last of it takes what is left. If more leaves than is there, the rest is
 * a debt at its own worth.
 */
export const worthOfMove = (held: Held, move: Held) => {
  if (!move.amount || held.amount * move.amount >= 0) return move.worth
  const taken = Math.min(1, Math.abs(move.amount / held.amount))
  const beyond = Math.max(0, 1 - Math.abs(held.amount / move.amount))
  return Math.round(move.worth * beyond) - (taken === 1 ? held.worth : Math.round(held.worth * taken))
}

/** These journals follow from all others, so nothing follows from them. */
export const exchangeKind = 'exchange_difference'
const sourceOf = (journal: number) => ({ type: kindOf(journals), id: journal })

const walletTypes: string[] = [modelClass.treasury, modelClass.bankAccount]

interface Move extends Held {
  journal: number
}

/** For each journal, what is missing on the account so that no exchange difference stays there. */
const differences = (isWallet: boolean, before: Held, moves: Move[]) => {
  const missing = new Map<number, number>()
  const held = { ...before }
  const add = (journal: number, worth: number) => {
    if (worth) missing.set(journal, (missing.get(journal) ?? 0) + worth)
    held.worth += worth
  }
  let last: number | undefined
  // Somebody who owes nothing any more owes nothing in the company's currency either.
  const settle = () => void (!held.amount && last !== undefined && add(last, -held.worth))
  for (const { journal, amount, worth } of moves) {
    if (amount) settle()
    const difference = isWallet ? worthOfMove(held, { amount, worth }) - worth : 0
    held.amount += amount
    held.worth += worth
    add(journal, difference)
    last = journal
  }
  settle()
  return missing
}

/** Works out the exchange differences of an account in one currency anew, from a moment on. */
const follow = async (context: Context, account: AccountRow, currency: string, since: Date) => {
  const { db } = context
  const base = await baseCurrency(context)
  const ofAccount = and(eq(journalLines.account_id, account.id), eq(journalLines.currency_code, currency))
  const sums = {
    amount: sql`coalesce(sum(${journalLines.debit} - ${journalLines.credit}), 0)`.mapWith(Number),
    worth: sql`coalesce(sum(${journalLines.currency_debit} - ${journalLines.currency_credit}), 0)`.mapWith(Number),
  }
  const inMinor = <Row extends Held>(row: Row) => ({
    ...row,
    amount: minorUnits(row.amount, currency),
    worth: minorUnits(row.worth, base),
  })
  const [before] = await db
    .select(sums)
    .from(journalLines)
    .where(and(ofAccount, sql`${journalLines.date} < ${since.toISOString()}::timestamptz`))
  const found = await db
    .select({ journal: journals.id, kind: journals.kind, source: journals.source_id, ...sums })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .where(and(ofAccount, sql`${journalLines.date} >= ${since.toISOString()}::timestamptz`))
    .groupBy(journals.id, journals.kind, journals.source_id, journals.date)
    .orderBy(journals.date, journals.id)
  const booked = new Map(found.filter(row => row.kind === exchangeKind).map(row => [row.source!, inMinor(row).worth]))
  const moves = found.filter(row => row.kind !== exchangeKind).map(inMinor)
  const missing = differences(walletTypes.includes(account.targetable_type!), inMinor(before), moves)

  for (const id of new Set([...booked.keys(), ...missing.keys()])) {
    const worth = missing.get(id) ?? 0
    const [journal] = await db.select().from(journals).where(eq(journals.id, id))
    const [stored] = await db
      .select()
      .from(journals)
      .where(and(eq(journals.kind, exchangeKind), eq(journals.source_id, id)))
    const stands = worth === (booked.get(id) ?? 0) && stored?.date.getTime() === journal?.date.getTime()
    if (stands) continue
    if (!journal) {
      await unpost(context, sourceOf(id), exchangeKind)
      continue
    }
    // Other accounts of the same journal keep their differences.
    const others = stored
      ? await db
          .select({ line: journalLines })
          .from(journalLines)
          .innerJoin(accounts, eq(accounts.id, journalLines.account_id))
          .where(
            and(
              eq(journalLines.journal_id, stored.id),
              sql`${accounts.role} is distinct from 'exchange'`,
              sql`not (${ofAccount})`,
            ),
          )
      : []
    const lines = [
      ...others.map(({ line }) => ({
        account: line.account_id,
        currency: line.currency_code,
        rate: line.currency_rate,
        worth: line.currency_debit - line.currency_credit,
      })),
      { account: account.id, currency, rate: journal.currency_rate, worth: fromMinor(worth, base) },
    ]
    await post(context, sourceOf(id), exchangeKind, {
      date: journal.date,
      branch_id: journal.branch_id,
      number: journal.code,
      lines: [
        ...lines.map(({ account, currency, rate, worth }) => debit(account, 0, { currency, rate, base: worth })),
        restTo('exchange'),
      ],
    })
  }
}

const followAll = async (context: Context, lines: MovedLine[]) => {
  await holdBooks(context)
  const owned = await context.db
    .select()
    .from(accounts)
    .where(
      and(
        among(
          accounts.id,
          lines.map(line => line.account_id),
        ),
        sql`${accounts.targetable_id} is not null`,
      ),
    )
  for (const { account_id, currency_code, date } of lines) {
    const account = owned.find(({ id }) => id === account_id)
    if (account) await follow(context, account, currency_code, date)
  }
}

/** For each transaction, the earliest of these lines for each account and currency. */
const movedIn = new WeakMap<Context['db'], Map<string, MovedLine>>()

/**
 * Call it with all lines that were written or deleted. At the end of the transaction, the exchange differences of
 * wallets, customers and suppliers are booked that follow from foreign money among them.
 */
export const followExchange = async (context: Context, lines: MovedLine[]) => {
  const { db } = context
  const base = await baseCurrency(context)
  for (const line of lines) {
    if (line.currency_code === base) continue
    const moved = movedIn.get(db) ?? movedIn.set(db, new Map()).get(db)!
    const key = `${line.account_id} ${line.currency_code}`
    const known = moved.get(key)
    if (!known || line.date < known.date) moved.set(key, line)
    beforeCommit(context, 'exchange differences', () => {
      movedIn.delete(db)
      return followAll(context, [...moved.values()])
    })
  }
}

/** Books all of them anew, for companies that have moved foreign money before there were such journals. */
export const bookExchangeDifferences = async (context: Context) => {
  const base = await baseCurrency(context)
  const lines = await context.db
    .select({
      account_id: journalLines.account_id,
      currency_code: journalLines.currency_code,
      date: sql`min(${journalLines.date})`.mapWith(journalLines.date),
    })
    .from(journalLines)
    .where(ne(journalLines.currency_code, base))
    .groupBy(journalLines.account_id, journalLines.currency_code)
  await followAll(context, lines)
}
