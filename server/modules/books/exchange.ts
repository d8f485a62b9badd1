import { minorUnits } from '@contract/money'
import { and, eq, ne, or, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { among, kindOf } from '../../core/columns'
import { atOnce, readAnew, type Context } from '../../core/context'
import { onEventOf, onRecordEvent } from '../../core/events'
import { baseCurrency } from '../common/exchange-rates'
import { currencyExchangeRates } from '../common/tables'
import { countInAccount } from './account-amounts'
import { hasRate } from './currency'
import {
  followOwner,
  holdBooks,
  isWallet,
  ownersWithout,
  ownsAccounts,
  resultAccounts,
  walletTypes,
  type AccountRow,
  type Reference,
} from './accounts'
import { bookDifferences, isDifference, type Difference } from './exchange-journals'
import { missingInWallets, missingOfParty, type Found, type Money } from './foreign-worth'
import { fromMinor } from './lines'
import { accounts, journalLines, journals } from './tables'

type Line = typeof journalLines.$inferSelect
type MovedLine = Pick<Line, 'account_id' | 'date' | 'currency_code'>

/** Foreign money whose worth is followed together, from a moment on. */
interface Holding {
  ids: number[]
  currency: string
  since: Date
  /** What the accounts have in other currencies counts as well, since this one is their own. */
  isOwn: boolean
}

const moment = (date: Date) => sql`${date.toISOString()}::timestamptz`
const worth = sql`${journalLines.currency_debit} - ${journalLines.currency_credit}`

/** What a line counts in a currency that is its own or that of its account. */
const amountIn = (currency: string) => sql`case when ${journalLines.currency_code} = ${currency}
  then ${journalLines.debit} - ${journalLines.credit} else ${journalLines.account_amount} end`

const linesOf = ({ ids, currency, isOwn }: Holding) =>
  and(among(journalLines.account_id, ids), isOwn ? undefined : eq(journalLines.currency_code, currency))

const readMoves = async ({ db }: Context, holding: Holding, base: string) => {
  const { currency, since } = holding
  const inMinor = ({ amount, worth }: Money): Money => ({
    amount: minorUnits(amount, currency),
    worth: minorUnits(worth, base),
  })
  const amount = amountIn(currency)
  const sum = (value: SQL, which = sql`true`) => sql`coalesce(sum(${value}) filter (where ${which}), 0)`.mapWith(Number)
  const free = sql`${journalLines.on_account} and ${journalLines.currency_code} = ${currency}`
  const { account_id } = journalLines
  const { id: journal, date } = journals
  const earlier = await db
    .select({ account_id, amount: sum(amount), worth: sum(worth) })
    .from(journalLines)
    .where(and(linesOf(holding), sql`${journalLines.date} < ${moment(since)}`))
    .groupBy(account_id)
  const moves = await db
    .select({
      account_id,
      journal,
      date,
      amount: sum(amount),
      worth: sum(worth),
      free_amount: sum(amount, free),
      free_worth: sum(worth, free),
    })
    .from(journalLines)
    .innerJoin(journals, eq(journal, journalLines.journal_id))
    .where(and(linesOf(holding), sql`${journalLines.date} >= ${moment(since)}`, sql`not ${isDifference}`))
    .groupBy(account_id, journal, date)
    .orderBy(date, journal, account_id)
  return {
    held: new Map(earlier.map(row => [row.account_id, inMinor(row)])),
    moves: moves.map(({ free_amount, free_worth, ...row }) => ({
      ...row,
      ...inMinor(row),
      free: inMinor({ amount: free_amount, worth: free_worth }),
    })),
  }
}

/** Books what is missing in a holding, and takes away what is not missing any more. */
const bookMissing = async (context: Context, holding: Holding, found: Found[], base: string) => {
  const { ids, currency, since, isOwn } = holding
  const keyOf = (row: Pick<Difference, 'journal' | 'account_id'>) => `${row.journal} ${row.account_id}`
  const units = new Map<string, Found>()
  for (const row of found) {
    const worth = row.worth + (units.get(keyOf(row))?.worth ?? 0)
    units.set(keyOf(row), { ...row, worth })
  }
  const wanted = new Map<string, Difference>()
  for (const [key, row] of units)
    if (row.worth) wanted.set(key, { ...row, currency, worth: fromMinor(row.worth, base) })

  const cause = alias(journals, 'cause')
  const booked = await context.db
    .select({
      journal: sql<number>`${journals.source_id}`,
      account_id: journalLines.account_id,
      currency: journalLines.currency_code,
      worth: sql`${worth}`.mapWith(Number),
      isDated: sql<boolean>`${cause.date} is not distinct from ${journals.date}`,
    })
    .from(journalLines)
    .innerJoin(journals, eq(journals.id, journalLines.journal_id))
    .leftJoin(cause, eq(cause.id, journals.source_id))
    .where(and(linesOf(holding), sql`${journalLines.date} >= ${moment(since)}`, isDifference))
  const changed = new Set<number>()
  const standing = new Set<string>()
  for (const row of booked)
    if (row.isDated && row.currency === currency && row.worth === wanted.get(keyOf(row))?.worth)
      standing.add(keyOf(row))
    else changed.add(row.journal)
  for (const [key, { journal }] of wanted) if (!standing.has(key)) changed.add(journal)
  const own = new Set(ids)
  await bookDifferences(
    context,
    [...changed],
    [...wanted.values()],
    line => own.has(line.account_id) && (isOwn || line.currency_code === currency),
  )
}

const followWallets = async (context: Context, currency: string, since: Date, base: string) => {
  const wallets = await context.db
    .select({ id: accounts.id })
    .from(accounts)
    .where(and(eq(accounts.currency, currency), among(accounts.targetable_type, walletTypes)))
  const holding = { ids: wallets.map(({ id }) => id), currency, since, isOwn: true }
  const { held, moves } = await readMoves(context, holding, base)
  await bookMissing(context, holding, missingInWallets(held, moves), base)
}

/** The last moment before this one at which an account held nothing. What was before that changes nothing any more. */
const lastSettled = async ({ db }: Context, holding: Holding) => {
  const { date } = journalLines
  const amount = amountIn(holding.currency)
  const sums = db
    .select({ date, held: sql`sum(sum(${amount})) over (order by ${date})`.as('held') })
    .from(journalLines)
    .where(and(linesOf(holding), sql`${date} < ${moment(holding.since)}`))
    .groupBy(date)
    .as('sums')
  const [{ settled }] = await db
    .select({ settled: sql`max(${sums.date})`.mapWith(date) })
    .from(sums)
    .where(eq(sums.held, 0))
  return settled as Date | null
}

const followParty = async (context: Context, holding: Holding, base: string) => {
  const settled = await lastSettled(context, holding)
  const since = new Date(settled ? settled.getTime() + 1 : 0)
  const { moves } = await readMoves(context, { ...holding, since }, base)
  await bookMissing(context, { ...holding, since }, missingOfParty(moves), base)
}

/** Whose foreign money is followed: wallets, whoever owes or is owed, and what the company adds to its balance sheet. */
export const areFollowed = async (context: Context, rows: AccountRow[]) => {
  const results = await resultAccounts(
    context,
    rows.map(({ id }) => id),
  )
  return rows.filter(
    ({ id, role, targetable_id }) => !results.includes(id) && (targetable_id || !role || role === 'walkIn'),
  )
}

const { account_id, currency_code, date } = journalLines

/** The earliest line of each account in each currency. */
const earliestLines = ({ db }: Context, which?: SQL): Promise<MovedLine[]> =>
  db
    .select({ account_id, currency_code, date: sql`min(${date})`.mapWith(date) })
    .from(journalLines)
    .innerJoin(accounts, eq(accounts.id, account_id))
    .where(which)
    .groupBy(account_id, currency_code)

/**
 * Where somebody has entries in other currencies than his own, and nobody knows a rate for that, his account is kept in the
 * company's until there is one.
 */
const keepInBase = async (context: Context, id: number, base: string) => {
  await context.db.update(accounts).set({ currency: base }).where(eq(accounts.id, id))
  readAnew(context.db)
  for (const { currency_code: currency, date: since } of await earliestLines(context, eq(account_id, id)))
    if (currency !== base) await followParty(context, { ids: [id], currency, since, isOwn: false }, base)
}

type Moments = Map<string, Date>
const noteEarliest = (moments: Moments, key: string, date: Date) => {
  const known = moments.get(key)
  if (!known || date < known) moments.set(key, date)
}

/** Each account, and all wallets of a currency, are gone through once, from the earliest of these lines on. */
const followAll = async (context: Context, lines: MovedLine[]) => {
  const { db } = context
  const base = await baseCurrency(context)
  const [all, foreign]: [Moments, Moments] = [new Map(), new Map()]
  for (const { account_id, currency_code, date } of lines) {
    noteEarliest(all, String(account_id), date)
    if (currency_code !== base) noteEarliest(foreign, `${account_id} ${currency_code}`, date)
  }
  const concerned = [...new Set([...foreign.keys()].map(key => parseInt(key)))]
  const rows = await db
    .select()
    .from(accounts)
    .where(
      and(
        among(accounts.id, [...all.keys()].map(Number)),
        or(among(accounts.id, concerned), ne(accounts.currency, base)),
      ),
    )
  if (!rows.length) return
  await holdBooks(context)
  const wallets: Moments = new Map()
  for (const account of await areFollowed(context, rows)) {
    const { id, currency } = account
    const since = all.get(String(id))!
    const isForeign = currency && currency !== base
    // Dollars that are paid into a wallet for pounds are changed there and then, so none stay whose worth could change.
    if (isWallet(account)) {
      if (isForeign) noteEarliest(wallets, currency, since)
    } else if (isForeign && (await countInAccount(context, { id, currency }, since, base)))
      await followParty(context, { ids: [id], currency, since, isOwn: true }, base)
    else if (isForeign) await keepInBase(context, id, base)
    else
      for (const [key, since] of foreign)
        if (parseInt(key) === id)
          await followParty(context, { ids: [id], currency: key.split(' ')[1], since, isOwn: false }, base)
  }
  for (const [currency, since] of wallets) await followWallets(context, currency, since, base)
}

/**
 * Call it with all lines that were written or deleted. At the end of the transaction, what follows from foreign money among
 * them is worked out.
 */
export const followExchange = (context: Context, lines: MovedLine[]) => {
  for (const line of lines) atOnce(context, 'exchange differences', line, all => followAll(context, all))
}

/** Works all of it out anew, for companies that have moved foreign money before these rules. */
export const bookExchangeDifferences = async (context: Context) => {
  const base = await baseCurrency(context)
  await followAll(context, await earliestLines(context, or(ne(currency_code, base), ne(accounts.currency, base))))
}

const followOwnAccounts = async (context: Context, { type, id }: Reference) =>
  followExchange(
    context,
    await earliestLines(context, and(eq(accounts.targetable_type, type), eq(accounts.targetable_id, id))),
  )

// Whoever gets another currency has all his lines counted in it, if that can be done.
onRecordEvent(async (context, { name, table, record, changes }) => {
  const owner = { type: kindOf(table), id: record.id }
  if (name !== 'updated' || !ownsAccounts(owner.type) || !record.currency) return
  if (changes.currency || !(await hasRate(context, record.currency))) await followOwnAccounts(context, owner)
})

// With the first rate for a currency, accounts that had to be kept in the company's come back to it.
onEventOf(currencyExchangeRates, async (context, { name, record }) => {
  if (name === 'deleted') return
  for (const currency of [record.from_currency, record.to_currency])
    for (const owner of await ownersWithout(context, currency)) {
      await followOwner(context, owner)
      await followOwnAccounts(context, owner)
    }
})
