/*
 * Runs the bookkeeping module mostly against a company made by company(), acting through asOwner
 * or the owner's own requests, and reads the results back as trial balances, statements or rows.
 * The first two tests need no company: they check pure arithmetic on amounts. The others follow a
 * journal from posting to removal, the standard accounts, the accounts a record owns, and the
 * rules kept by the database. In trial balances a debit counts above zero and a credit below.
 */
import { splitMoney } from '@contract/money'
import { eq, inArray, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import {
  credit,
  debit,
  defineAccountOwner,
  findAccount,
  postJournal,
  restTo,
  reversed,
  standardAccounts,
  statementOf,
  unpostJournal,
  type Line,
} from '.'
import type { Context } from '../../core/context'
import { rowsOf, trialBalance } from '../../testing/books'
import { papers } from '../../testing/papers'
import { company } from '../../testing/suite'
import { balanced } from './lines'
import { accounts } from './tables'

const source = { type: 'Test\\Paper', id: 7 }
const date = new Date('2026-03-10T10:00:00Z')
/**
 * Both lines carry the same raw amount, so whatever rounding does to one it does to the other.
 */
const sale = (amount: number) => [debit('walkIn', amount), credit('sales', amount)]

// Each row gives a name, the lines, the rate and the expected worths in hundredths of the base
// currency, with undefined for a refusal. In binary 1.005 * 100 falls just short of 100.5, so
// plain rounding would give 100 instead of 101. At 48.5 the two credits of 0.01 are 48.5 each and
// round to 49, one more than the debit of 97, so the income line gives way and becomes 48.
test.each<[string, Line[], number, number[] | undefined]>([
  ['halves round away from zero', sale(1.005), 1, [101, -101]],
  ['a cent of rounding goes to income', [debit(1, 10), credit(2, 3.335), credit(3, 6.665)], 1, [1000, -333, -667]],
  ['so does what a rate leaves', [debit(1, 0.02), credit(2, 0.01), credit(3, 0.01)], 48.5, [97, -48, -49]],
  [
    'a rest takes a difference of rates',
    [debit(1, 20, { rate: 51 }), credit(3, 20), restTo(2)],
    50,
    [102000, -100000, -2000],
  ],
  ['a return is its invoice reversed', reversed([debit(1, 5, { base: 250.01 }), credit(2, 5)]), 50, [-25001, 25001]],
  ['more than rounding explains is refused', [debit(1, 10), credit(2, 9.9)], 1, undefined],
])('%s', (_, lines, rate, worths) => {
  // Account 2 plays the income account in these rows; it is the one whose line may absorb a
  // leftover cent.
  const marked = lines.map(line => ({ ...line, isResult: line.account === 2 }))
  const valued = balanced(marked, { currency: rate === 1 ? 'EGP' : 'USD', rate }, 'EGP')
  expect(valued?.map(line => line.worth)).toEqual(worths)
})

test('shares that make a whole leave nothing over', () => {
  // Rounding each third alone would give 33.33 three times and lose a cent. The expected parts are
  // the steps between the rounded running totals 33.33, 66.67 and 100.
  expect(splitMoney(100, [100 / 3, 100 / 3, 100 / 3], 'EGP')).toEqual([33.33, 33.34, 33.33])
  // A single share need not fill the whole, and this currency keeps three decimals: 15 percent of
  // 12.34 is 1.851.
  expect(splitMoney(12.34, [15], 'OMR')).toEqual([1.851])
})

test('a source has one journal of a kind, which keeps its code until it is removed', async () => {
  const books = await company()
  const codes = (context: Context) => rowsOf(context, sql`select code from journals`)
  await asOwner(books, async context => {
    await postJournal(context, source, 'invoice', { date, lines: sale(100) })
    const before = await codes(context)
    // Same source and kind as before, so this must replace the first journal: 80 remains, not 180.
    // The line of zero must not get in the way.
    await postJournal(context, source, 'invoice', { date, lines: [...sale(80), credit('vatOut', 0)] })
    expect(await codes(context)).toEqual(before)
    const { transactions, balance } = await statementOf(context, await findAccount(context, 'sales'))
    expect([balance.total_amount, transactions.data[0].journal?.notes]).toEqual([80, 'Sales Invoice #7'])
  })
  expect(await trialBalance(books)).toEqual({ walkIn: 80, sales: -80 })
  await asOwner(books, context => unpostJournal(context, source))
  expect(await trialBalance(books)).toEqual({})
})

test('a company that uses the code of a new standard account gets that one under the next free code', async () => {
  const codes = await asOwner(await company(), async context => {
    await context.db
      .update(accounts)
      .set({ role: null })
      .where(inArray(accounts.role, ['checksIn', 'longTermLiabilities']))
    await standardAccounts(context)
    return rowsOf(
      context,
      sql`select role, code from accounts where role in ('checksIn', 'longTermLiabilities') order by 1`,
    )
  })
  // The new codes are the parent's code and four digits, 12 with 0001 and 2 with 0001. Shorter
  // codes of sibling accounts do not count as used numbers there, so numbering begins at 1.
  expect(codes).toEqual([
    { role: 'checksIn', code: '120001' },
    { role: 'longTermLiabilities', code: '20001' },
  ])
})

test('a record can own several accounts, which follow its name and go with it unless they have been used', async () => {
  const purposes = ['planned', 'spent']
  defineAccountOwner(papers, 'suppliers', ({ client }, purpose) => ({ name: `${client}: ${purpose}` }), purposes)
  const books = await company()
  const { owner } = books
  const path = 'modules/invoices/papers'
  const { id, model_name: type } = (
    await owner.post(path, { client: 'Paint', total: 1, issued_on: '2026-01-01', member_id: owner.id })
  ).body.data
  // Source and kind stay the same, so a later call replaces the lines of the earlier one, and a
  // call without lines leaves the accounts unused.
  const book = (...lines: Line[]) => asOwner(books, context => postJournal(context, source, 'invoice', { date, lines }))
  await book(debit({ type, id, purpose: 'spent' }, 7), credit({ type, id, purpose: 'planned' }, 7))
  await owner.put(`${path}/${id}`, { client: 'Glue' })
  expect(await trialBalance(books)).toEqual({ 'Glue: spent': 7, 'Glue: planned': -7 })
  expect((await owner.delete(`${path}/${id}`)).status).toBe(409)
  // With the entries gone, the deletion that was just refused with 409 must go through and take
  // both accounts along.
  await book()
  expect((await owner.delete(`${path}/${id}`)).status).toBe(200)
  expect(await asOwner(books, ({ db }) => db.$count(accounts, eq(accounts.targetable_type, type)))).toBe(0)
})

// The first two changes and the last leave debit and credit unequal. The third moves both sides to
// one account, so the sums still agree and the refusal must come from the account itself, a main
// account.
test.each([
  sql`update journal_lines set currency_debit = 99 where currency_debit > 0`,
  sql`delete from journal_lines where currency_debit > 0`,
  sql`update journal_lines set account_id = (select id from accounts where role = 'assets')`,
  sql`insert into journal_lines (journal_id, "order", account_id, date, branch_id, debit, credit, currency_code, currency_rate, currency_debit, currency_credit)
    select journal_id, 2, account_id, date, branch_id, 1, 0, 'EGP', 1, 1, 0 from journal_lines limit 1`,
])('the database itself refuses an unsound journal (%#)', async change => {
  const books = await company()
  await asOwner(books, context => postJournal(context, source, 'invoice', { date, lines: sale(100) }))
  // Code 23514 is PostgreSQL's check violation; the query layer wraps the driver's error, hence
  // the look into cause. The expectation covers the whole asOwner call, not just the statement.
  await expect(asOwner(books, ({ db }) => db.execute(change))).rejects.toMatchObject({ cause: { code: '23514' } })
})
