import { modelClass } from '@contract/models'
import { minorUnits } from '@contract/money'
import { and, eq, inArray, ne, or, sql } from 'drizzle-orm'
import { among, kindOf } from '../../core/columns'
import { beforeCommit, type Context } from '../../core/context'
import { baseCurrency } from '../common/exchange-rates'
import { holdBooks, type AccountRow } from './accounts'
import { debit, fromMinor, restTo } from './lines'
import { postJournal, unpostJournal } from './post'
import { accounts, journalLines, journals } from './tables'

type Line = typeof journalLines.$inferSelect
export type MovedLine = Pick<Line, 'account_id' | 'date' | 'currency_code'>

/** These journals follow from all others, so nothing follows from them. */
export const exchangeKind = 'exchange_difference'

const walletTypes: string[] = [modelClass.treasury, modelClass.bankAccount]

/** Foreign money in minor units: how much it is, and what it is worth in the company's currency. */
interface Money {
  amount: number
  worth: number
}

/** All that one journal moves on an account, and what the same journal moves in other wallets. */
interface Move extends Money {
  journal: number
  elsewhere?: Money
}

/**
 * What a move is worth in a wallet. Money comes in at its own worth, or at what it was worth in the wallet from which it
 * comes. It leaves at what the wallet's money is worth on average, and the last of it takes what is left. If more leaves
 * than is there, the rest is a debt at its own worth.
 */
const worthInWallet = (held: Money, { amount, worth, elsewhere }: Move) => {
  const leaves = held.amount * amount < 0
  const known = leaves ? held : elsewhere
  if (!amount || !known || known.amount * amount >= 0) return worth
  const share = Math.min(1, Math.abs(known.amount / amount))
  const part = Math.min(1, Math.abs(amount / known.amount))
  return Math.round(worth * (1 - share)) - Math.round(known.worth * part)
}

/** For each journal, what is missing on the account so that no exchange difference stays there. */
const differences = (isWallet: boolean, before: Money, moves: Move[]) => {
  const missing = new Map<number, number>()
  const held = { ...before }
  const add = (journal: number, worth: number) => {
    if (worth) missing.set(journal, (missing.get(journal) ?? 0) + worth)
    held.worth += worth
  }
  let last: number | undefined
  // Somebody who owes nothing any more owes nothing in the company's currency either.
  const settle = () => {
    if (!held.amount && last !== undefined) add(last, -held.worth)
  }
  for (const move of moves) {
    if (move.amount) settle()
    const difference = isWallet ? worthInWallet(held, move) - move.worth : 0
    held.amount += move.amount
    held.worth += move.worth
    add(move.journal, difference)
    last = move.journal
  }
  settle()
  return missing
}

const amount = sql`coalesce(sum(${journalLines.debit} - ${journalLines.credit}), 0)`.mapWith(Number)
const worth = sql`coalesce(sum(${journalLines.currency_debit} - ${journalLines.currency_credit}), 0)`.mapWith(Number)

interface Holding {
  account: AccountRow
  currency: string
}

const isWallet = ({ account }: Holding) => walletTypes.includes(account.targetable_type!)

/** Dollars that are paid into a wallet for pounds are changed there and then, so none stay whose worth could change. */
const isChanged = (holding: Holding) => isWallet(holding) && holding.account.currency !== holding.currency

/** The lines of other wallets for the same currency. They need the tables of journals and accounts. */
const inOtherWallets = ({ account, currency }: Holding, ids: number[]) =>
  and(
    ne(journalLines.account_id, account.id),
    eq(journalLines.currency_code, currency),
    eq(accounts.currency, currency),
    inArray(accounts.targetable_type, walletTypes),
    or(among(journals.id, ids), and(eq(journals.kind, exchangeKind), among(journals.source_id, ids))),
  )

/** Books the difference of one account beside its journal. Differences of other accounts stay there. */
const book = async (context: Context, { account, currency }: Holding, id: number, base: number) => {
  const { db } = context
  const source = { type: kindOf(journals), id }
  const [journal] = await db.select().from(journals).where(eq(journals.id, id))
  if (!journal) return unpostJournal(context, source, exchangeKind)
  const others = await db
    .select({ line: journalLines })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .innerJoin(accounts, eq(accounts.id, journalLines.account_id))
    .where(
      and(
        eq(journals.kind, exchangeKind),
        eq(journals.source_id, id),
        sql`${accounts.role} is distinct from 'exchange'`,
        or(ne(journalLines.account_id, account.id), ne(journalLines.currency_code, currency)),
      ),
    )
  const { date, branch_id, code, currency_rate: rate } = journal
  await postJournal(context, source, exchangeKind, {
    date,
    branch_id,
    number: code,
    lines: [
      debit(account.id, 0, { currency, rate, base }),
      ...others.map(({ line }) =>
        debit(line.account_id, 0, {
          currency: line.currency_code,
          rate: line.currency_rate,
          base: line.currency_debit - line.currency_credit,
        }),
      ),
      restTo('exchange'),
    ],
  })
}

/** Works out the differences of an account anew from a moment on. Returns the journals beside which they have changed. */
const follow = async (context: Context, holding: Holding, since: Date) => {
  const { db } = context
  const { account, currency } = holding
  const base = await baseCurrency(context)
  const inMinor = <M extends Money>(money: M) => ({
    ...money,
    amount: minorUnits(money.amount, currency),
    worth: minorUnits(money.worth, base),
  })
  const own = and(eq(journalLines.account_id, account.id), eq(journalLines.currency_code, currency))
  const moment = sql`${since.toISOString()}::timestamptz`
  const [before] = await db
    .select({ amount, worth })
    .from(journalLines)
    .where(and(own, sql`${journalLines.date} < ${moment}`))
  const { id, kind, source_id, date } = journals
  const found = await db
    .select({ journal: id, kind, source_id, date, amount, worth })
    .from(journalLines)
    .innerJoin(journals, eq(id, journalLines.journal_id))
    .where(and(own, sql`${journalLines.date} >= ${moment}`))
    .groupBy(id, kind, source_id, date)
    .orderBy(date, id)
  const booked = found.filter(row => row.kind === exchangeKind).map(inMinor)
  const moves: (Move & { date: Date })[] = found.filter(row => row.kind !== exchangeKind).map(inMinor)
  if (isWallet(holding)) {
    const cause = sql<number>`case when ${kind} = ${exchangeKind} then ${source_id} else ${id} end`
    const elsewhere = await db
      .select({ cause, amount, worth })
      .from(journalLines)
      .innerJoin(journals, eq(id, journalLines.journal_id))
      .innerJoin(accounts, eq(accounts.id, journalLines.account_id))
      .where(
        inOtherWallets(
          holding,
          moves.map(move => move.journal),
        ),
      )
      .groupBy(sql`1`)
    for (const other of elsewhere) moves.find(move => move.journal === other.cause)!.elsewhere = inMinor(other)
  }

  const changed = []
  const missing = isChanged(holding)
    ? new Map<number, number>()
    : differences(isWallet(holding), inMinor(before), moves)
  for (const journal of new Set([...booked.map(row => row.source_id!), ...missing.keys()])) {
    const wanted = missing.get(journal) ?? 0
    const stored = booked.find(row => row.source_id === journal)
    const isDated = stored?.date.getTime() === moves.find(move => move.journal === journal)?.date.getTime()
    if (stored?.worth === wanted && isDated) continue
    await book(context, holding, journal, fromMinor(wanted, base))
    changed.push(journal)
  }
  return changed
}

const followAll = async (context: Context, lines: MovedLine[]) => {
  await holdBooks(context)
  const { db } = context
  const open = [...lines]
  while (open.length) {
    const { account_id, currency_code: currency, date } = open.shift()!
    const [account] = await db.select().from(accounts).where(eq(accounts.id, account_id))
    if (!account?.targetable_id) continue
    const holding = { account, currency }
    const changed = await follow(context, holding, date)
    // Money that went on into another wallet has taken its worth along.
    if (changed.length && isWallet(holding))
      open.push(
        ...(await db
          .selectDistinct({
            account_id: journalLines.account_id,
            currency_code: journalLines.currency_code,
            date: journals.date,
          })
          .from(journalLines)
          .innerJoin(journals, eq(journals.id, journalLines.journal_id))
          .innerJoin(accounts, eq(accounts.id, journalLines.account_id))
          .where(inOtherWallets(holding, changed))),
      )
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
