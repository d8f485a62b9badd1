/*
 * Checks that money in one currency settles debts kept in another, and that the books stay
 * balanced while it does. A helper sets up a new company with a customer and, unless told
 * otherwise, four monthly rates; the tests then enter invoices, receipts and payouts in chosen
 * orders. Afterwards they compare the customer's own statement, in his currency, with his line in
 * the trial balance, in the company's currency. The dates matter as much as the amounts, because
 * each month has another rate.
 */
import { modelClass } from '@contract/models'
import { and, eq, sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { workingBranch } from '../../core/branch-numbers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { changeDocument, newDocument } from '../../testing/payables'
import { company } from '../../testing/suite'
import { accountOf, findAccount, statementOf } from '../books'
import { journalLines, journals } from '../books/tables'
import { customers } from '../customers/tables'
import { collect } from '../payments'
import { bookOlderMoney } from '../payments/older-money'

const rates = 'modules/common/resources/currency-exchange-rates'
const [revenues, expenses] = ['revenues', 'expenses'].map(name => `modules/general-finances/${name}`)
/**
 * The tenth lies after the first of the month, when that month's rate starts, so each date has its
 * own rate.
 */
const [january, february, march, april] = ['01', '02', '03', '04'].map(month => `2026-${month}-10T10:00:00.000Z`)

/** A company in pounds with a customer, usually in dollars. A dollar is worth 30, 40, 50 and 60 pounds from month to month. */
const trade = async ({ withRates = true, currency = 'USD' } = {}) => {
  const here = await company()
  // Runs when the test is over, so the books are checked as its last step has left them.
  onTestFinished(() => expectSoundBooks(here))
  const rate = (value: number, month: string) =>
    here.owner.create(rates, { from_currency: 'USD', to_currency: 'EGP', rate: value, starts_at: `2026-${month}-01` })
  // January gets 30 + 0 * 10 = 30 and April 30 + 3 * 10 = 60. The invoices below work out the same
  // figures from their dates, so both formulas must change together.
  for (const [index, month] of (withRates ? ['01', '02', '03', '04'] : []).entries()) await rate(30 + index * 10, month)
  const nile = { company_name: 'Nile', currency, country_code: 'EG', referral: 'Other' }
  const [{ id }] = await asOwner(here, ({ db }) => db.insert(customers).values(nile).returning())
  const owner = { type: modelClass.customer, id }
  const code = (await asOwner(here, context => accountOf(context, owner))).code
  // The path is bound first, which makes receipts and payouts from one function. Without a fourth
  // argument the other side is Nile's account.
  const money =
    (path: string) =>
    (amount: number, currency: string, paid_at: string, account = code) =>
      here.owner.create(path, { amount, currency, paid_at, ga_account_code: account })
  return {
    ...here,
    rate,
    nile: owner,
    receive: money(revenues),
    handOut: money(expenses),
    // The invoice carries its own rate: for March, 20 + 3 * 10 = 50. It has one even in a company
    // without stored rates, so its worth in pounds is known there too.
    invoice: (total: number, currency: string, date: string, account: 'walkIn' | typeof owner = owner) =>
      asOwner(here, context =>
        newDocument(context, 'invoice', {
          total,
          currency,
          rate: currency === 'EGP' ? 1 : 20 + Number(date.slice(5, 7)) * 10,
          date: new Date(date),
          account,
        }),
      ),
    /** What he owes by his own statement and by the company's books. */
    async owes() {
      const { balance, transactions } = await asOwner(here, async context =>
        statementOf(context, await accountOf(context, owner)),
      )
      // Positive lines raise his debt and negative ones lower it. Their sum must meet the balance
      // of the same statement, whichever currency that is shown in.
      const lines = transactions.data.map(line => line.debit - line.credit)
      expect(lines.reduce((sum, line) => sum + line, 0)).toBeCloseTo(balance.total_amount)
      // An account missing from the trial balance counts as zero.
      return { own: balance.total_amount, base: (await trialBalance(here)).Nile ?? 0, lines }
    },
  }
}
type Trade = Awaited<ReturnType<typeof trade>>

// In each row, own is what remains in dollars and base what remains in pounds.
test.each<[string, (trade: Trade) => Promise<unknown>, own: number, base: number]>([
  [
    'pounds that are worth his dollars settle them',
    async ({ invoice, receive }) => {
      // The debt is booked at 1000 * 30 = 30,000 pounds, and 40,000 pounds in February are 40,000
      // / 40 = 1000 dollars. Both balances must end at zero although 10,000 more pounds came in
      // than were booked as owed.
      await invoice(1000, 'USD', january)
      await receive(40_000, 'EGP', february)
    },
    0,
    0,
  ],
  [
    'part of a debt is worth its part',
    async ({ invoice, receive }) => {
      // The remaining 300 dollars keep the rate of the invoice: 300 * 30 = 9000. Taking 700 * 40 =
      // 28,000 off the 30,000 would leave only 2000.
      await invoice(1000, 'USD', january)
      await receive(700, 'USD', february)
    },
    300,
    9000,
  ],
  [
    'also if the money came first',
    async ({ invoice, receive }) => {
      // The advance covers 700 dollars of the invoice, and the rest is owed at the invoice's rate:
      // 300 * 40 = 12,000.
      await receive(700, 'USD', january)
      await invoice(1000, 'USD', february)
    },
    300,
    12_000,
  ],
  [
    'an invoice in pounds is settled by pounds, whatever the dollar has done',
    async ({ invoice, receive }) => {
      // By the day's rates the invoice would be 1000 dollars and the payment only 500. Zero shows
      // that pounds paid for a debt in pounds count at the worth of that debt.
      await invoice(30_000, 'EGP', january)
      await receive(30_000, 'EGP', april)
    },
    0,
    0,
  ],
  [
    'money that is handed back at another rate leaves nothing',
    async ({ receive, handOut }) => {
      // 3000 pounds come in and 5000 go out for the same 100 dollars; the difference must not stay
      // on his account.
      await receive(100, 'USD', january)
      await handOut(100, 'USD', march)
    },
    0,
    0,
  ],
])('%s', async (_, happens, own, base) => {
  const here = await trade()
  await happens(here)
  expect(await here.owes()).toMatchObject({ own, base })
})

/**
 * A step that waits for its company, so one list of steps can be entered into several companies.
 */
type Fact = (trade: Trade) => Promise<unknown>
const paysDollars =
  (amount: number, date: string): Fact =>
  ({ receive }) =>
    receive(amount, 'USD', date)
const getsInvoice =
  (total: number, currency: string, date: string): Fact =>
  ({ invoice }) =>
    invoice(total, currency, date)

test.each<[string, Fact[], base: number]>([
  ['in advance', [paysDollars(1000, january), getsInvoice(1000, 'USD', march)], 0],
  [
    'beside a debt in pounds',
    [getsInvoice(5000, 'EGP', january), getsInvoice(1000, 'USD', january), paysDollars(1000, march)],
    5000,
  ],
  [
    'in advance while pounds are due, which he pays later',
    [
      getsInvoice(30_000, 'EGP', january),
      paysDollars(1000, february),
      getsInvoice(1000, 'USD', march),
      ({ receive }) => receive(30_000, 'EGP', april),
    ],
    0,
  ],
])(
  'who is kept in pounds and pays dollars %s owes the same in whatever order it is entered',
  async (_, facts, base) => {
    // Only the order of entry is reversed; the dates stay. Each order needs a new company, or the
    // first would leave its entries to the second.
    for (const order of [facts, facts.toReversed()]) {
      const here = await trade({ currency: 'EGP' })
      for (const fact of order) await fact(here)
      expect((await here.owes()).base).toBe(base)
    }
  },
)

test('a payment keeps the currency in which it counts, and what its day made of it', async () => {
  const { owner, invoice, receive, owes, rate } = await trade()
  await invoice(1000, 'USD', january)
  // 20,000 pounds at February's 40 count as 500 dollars.
  const { id } = await receive(20_000, 'EGP', february)
  const before = await owes()
  expect(before).toMatchObject({ own: 500, lines: [1000, -500] })
  // 50,000 pounds at March's 50 add 1000 dollars. Neither this invoice, the later rate nor the
  // changed note may move the -500 of the payment.
  await invoice(50_000, 'EGP', march)
  await rate(100, '05')
  await owner.put(`${revenues}/${id}`, { notes: 'By hand' })
  expect((await owes()).lines).toEqual([1000, -500, 1000])
  // A new amount is converted again, still at the rate of the payment's day: 40,000 / 40 = 1000.
  await owner.put(`${revenues}/${id}`, { amount: 40_000 })
  expect((await owes()).lines).toEqual([1000, -1000, 1000])
  // Without the payment both invoices are due: 2000 dollars, or 30,000 + 50,000 pounds.
  await owner.post(`${revenues}/cancel/${id}`)
  expect(await owes()).toMatchObject({ own: 2000, base: 80_000 })
})

test('what an older version has booked in the currency paid is booked once more', async () => {
  const here = await trade()
  await here.invoice(1000, 'USD', january)
  await here.receive(20_000, 'EGP', february)
  await here.receive(100, 'USD', march)
  const now = await here.owes()
  // 1000 - 500 - 100 = 400 dollars remain, at the invoice's rate 400 * 30 = 12,000 pounds.
  expect(now).toMatchObject({ own: 400, base: 12_000 })
  await asOwner(here, async ({ db }) => {
    // Puts the books into the older state: no journals for exchange differences, and the payment
    // in pounds booked as pounds at rate 1.
    await db.delete(journals).where(eq(journals.kind, 'exchange_difference'))
    const { currency_debit: debit, currency_credit: credit } = journalLines
    await db
      .update(journalLines)
      .set({ currency_code: 'EGP', currency_rate: 1, debit: sql`${debit}`, credit: sql`${credit}` })
      .where(and(eq(journalLines.on_account, true), eq(credit, 20_000)))
    // Must follow the update above, which finds its line by this mark.
    await db.update(journalLines).set({ on_account: false })
  })
  // Proves that the older state differs; otherwise the last comparison would hold even if
  // bookOlderMoney did nothing.
  expect(await here.owes()).not.toMatchObject({ own: 400 })
  await asOwner(here, bookOlderMoney)
  expect(await here.owes()).toEqual(now)
})

test('a guest and a lender who get their dollars back are owed nothing', async () => {
  const here = await trade()
  const { owner, invoice, receive, handOut } = here
  const paper = await invoice(1000, 'USD', january, 'walkIn')
  await asOwner(here, context => collect(context, [paper], { completed_at: new Date(february) }))
  await asOwner(here, context => changeDocument(context, paper, { returns: [1000] }))
  // The guest's dollars come in at 40 and go back at 50, yet his account must vanish from the
  // trial balance.
  await handOut(1000, 'USD', march, '1230')

  const parent_id = await asOwner(here, async context => (await findAccount(context, 'longTermLiabilities')).id)
  const name = { en: 'Loan', ar: 'قرض' }
  const { code } = await owner.create('modules/ga/accounts', {
    name,
    parent_id,
    is_branch: true,
    branch_id: await asOwner(here, workingBranch),
  })
  await receive(1000, 'USD', january, code)
  await handOut(400, 'USD', february, code)
  // The loan stands at 1000 * 30 = 30,000, and the 400 dollars paid back leave at that same rate:
  // 30,000 - 12,000 = 18,000. It is negative because the company owes it.
  expect(await trialBalance(here)).toMatchObject({ Loan: -18_000 })
  await handOut(600, 'USD', march, code)
  const balances = await trialBalance(here)
  expect(balances).not.toHaveProperty('walkIn')
  expect(balances).not.toHaveProperty('Loan')
})

test('without a rate, dollars are owed as dollars, and pounds beside them in pounds until there is one', async () => {
  const here = await trade({ withRates: false })
  const { owner, invoice, receive, owes, rate, nile } = here
  await invoice(250, 'USD', january)
  // The rate of the invoice itself gives 250 * 30 = 7500 pounds.
  expect(await owes()).toMatchObject({ own: 250, base: 7500 })
  await invoice(3000, 'EGP', january)
  // With no rate to turn 3000 pounds into dollars, the whole statement is in pounds: 7500 + 3000.
  expect(await owes()).toMatchObject({ own: 10_500, lines: [7500, 3000] })
  await owner.put(`modules/common/resources/customers/${nile.id}`, { company_name: 'Nile' })
  expect(await owes()).toMatchObject({ own: 10_500 })

  // Pounds are the first that somebody else pays.
  const delta = { company_name: 'Delta', currency: 'USD', country_code: 'EG', referral: 'Other' }
  const code = await asOwner(here, async context => {
    const [{ id }] = await context.db.insert(customers).values(delta).returning()
    return (await accountOf(context, { type: modelClass.customer, id })).code
  })
  await receive(100, 'EGP', march, code)
  await expectSoundBooks(here)

  // Now the pounds can be converted, 3000 / 30 = 100, and the statement returns to dollars: 250 +
  // 100.
  const { id } = await rate(30, '01')
  expect(await owes()).toMatchObject({ own: 350, lines: [250, 100] })
  // The rate cannot be deleted once amounts have been converted with it.
  expect((await owner.delete(`${rates}/${id}`)).status).toBe(409)
})

test('a shop in dinars books what it sells for, to the thousandth', async () => {
  const here = await company()
  onTestFinished(() => expectSoundBooks(here))
  await here.owner.create('modules/settings', { group: 'general', key: 'app_currency', value: 'KWD' })
  // No currency is sent, so the shop's own is used. Rounding to two decimals would lose the last
  // digit of 0.125.
  expect(await here.owner.create(revenues, { amount: 0.125 })).toMatchObject({ amount: 0.125, currency: 'KWD' })
  expect(await trialBalance(here)).toMatchObject({ otherIncome: -0.125 })
})
