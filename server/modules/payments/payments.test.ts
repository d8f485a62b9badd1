/*
 * Runs payments, installments and revenues through whole cases and checks what they leave in the
 * ledger. Each test takes a fresh company from `books`, carries out its steps through `run`, and
 * compares the trial balance with `balances` or the installments with `plan`. Steps build on one
 * another within a test, so their order matters, and an expected balance holds the sum of
 * everything before it. Debits are positive and credits negative, and an account that has come
 * back to zero is missing from the result. Documents come from test helpers and total 1000 unless
 * a test says otherwise.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import * as payments from '.'
import { cancelInstallment, cancelRevenue, collect, collectInCash, pay, saveInstallment, saveRevenue } from '.'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import { changeDocument, newDocument } from '../../testing/payables'
import { company } from '../../testing/suite'
import { asOwner } from '../../core/callers'
import { credit, debit, postJournal, type Reference } from '../books'
import { bankAccounts } from '../books/tables'
import { currencyExchangeRates } from '../common/tables'
import { settings } from '../settings/tables'
import { correctOlderMethods } from './older-money'
import { texts } from './texts'

/**
 * The trial balance is keyed by account name, so these two must match the names of the wallets in
 * a new company.
 */
const cash = 'Main Treasury (EGP)'
const dollars = 'Main Treasury (USD)'
const completed = { status: 'completed' } as const
/**
 * Months count from zero, so 2 is March: `day(2)` is 2026-03-02 at midnight UTC.
 */
const day = (date: number) => new Date(Date.UTC(2026, 2, date))

/** A company whose steps are transactions of the owner. At the end its books must be sound. */
const books = async () => {
  const made = await company()
  // Registered before the first step, so the books are also checked when an expectation in the
  // test fails.
  onTestFinished(() => expectSoundBooks(made))
  // `Rest` is inferred from `work`, so the arguments that follow a function are checked against
  // its own parameters.
  const run = <Rest extends unknown[], T>(work: (context: Context, ...rest: Rest) => Promise<T>, ...rest: Rest) =>
    asOwner(made, context => work(context, ...rest))
  // The rate is in pounds for one dollar and starts on 1 March, so it can differ from the rate a
  // document carries.
  const dollarRate = (rate: number) =>
    run(({ db }) =>
      db.insert(currencyExchangeRates).values({ from_currency: 'USD', to_currency: 'EGP', rate, starts_at: day(1) }),
    )
  // Shortens each installment to text such as "400 completed". The order is that of
  // `installmentsOf`, and tests rely on it.
  const plan = async (document: Reference) =>
    (await run(payments.installmentsOf, document)).map(({ amount, status }) => `${amount} ${status}`)
  // `balances` is a function because the books must be read anew after each step.
  return { run, plan, dollarRate, balances: () => trialBalance(made) }
}

/**
 * For `toMatchObject`: compares the message alone, so a step that is refused for another reason
 * still fails the test.
 */
const refusal = (text: readonly string[]) => ({ text })

test('an installment makes its revenue, which follows it and goes with it', async () => {
  const { run, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  const { id } = await run(saveInstallment, invoice, { amount: 600, discount: 20 })
  // Planning books nothing: the 1000 is the invoice itself, owed by "walkIn" because the sale
  // names no customer.
  expect(await balances()).toEqual({ walkIn: 1000, sales: -1000 })

  await run(saveInstallment, invoice, { id, ...completed })
  // The whole 600 comes off the debt, but cash gets 600 - 20 = 580 and the discount account the
  // other 20.
  expect(await balances()).toEqual({ walkIn: 400, sales: -1000, [cash]: 580, discountGiven: 20 })
  await run(saveInstallment, invoice, { id, amount: 500, discount: 0 })
  expect(await balances()).toEqual({ walkIn: 500, sales: -1000, [cash]: 500 })
  // 500 of the 1000 is still due, so a single cent more is refused.
  await expect(run(saveInstallment, invoice, { amount: 500.01, ...completed })).rejects.toMatchObject({ status: 422 })

  // A discount as large as the installment settles it without money, so cash drops out of the
  // balances altogether.
  await run(saveInstallment, invoice, { id, discount: 500 })
  expect(await balances()).toEqual({ walkIn: 500, sales: -1000, discountGiven: 500 })
  await run(saveInstallment, invoice, { id, status: 'pending' })
  expect(await balances()).toEqual({ walkIn: 1000, sales: -1000 })
})

test('a part payment leaves the discount of the plan on what is still owed', async () => {
  const { run, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  await run(saveInstallment, invoice, { amount: 1000, discount: 20 })
  // The part of 400 takes none of the discount; the remaining 600 keeps all 20 of it.
  await run(collect, [invoice], { amount: 400 })
  const [, rest] = await run(payments.installmentsOf, invoice)
  expect(rest).toMatchObject({ amount: 600, discount: 20, status: 'pending' })
  await run(saveInstallment, invoice, { id: rest.id, ...completed })
  // 400 and then 600 - 20 = 580 make 980 in cash.
  expect(await balances()).toEqual({ sales: -1000, [cash]: 980, discountGiven: 20 })
})

test('a planned down payment that was entered as paid is due again on its own day when its check bounces', async () => {
  const { run, plan } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  const check = { ...completed, method: 'check' } as const
  // Completed at once, but dated and sized like the first of three parts, so it belongs to the
  // plan.
  const { revenue_id } = await run(saveInstallment, invoice, { ...check, amount: 333.33, pay_at: day(2) })
  // Three times 333.33 is 999.99, one cent short of the invoice.
  for (const date of [5, 9]) await run(saveInstallment, invoice, { amount: 333.33, pay_at: day(date) })
  await run(cancelRevenue, revenue_id!)
  // The last one asks for the cent that three equal parts leave.
  const all = ['333.33 pending', '333.33 pending', '333.34 pending']
  expect(await plan(invoice)).toEqual(all)
  const [first] = await run(payments.installmentsOf, invoice)
  expect(first.pay_at.toISOString().slice(0, 10)).toBe('2026-03-02')
  // What somebody enters as paid beside a whole plan does not join it.
  const payBeside = async (amount: number) => {
    // Here the pending parts already ask for the full 1000, so this check has no place in the plan
    // and must leave no installment behind when it bounces.
    const beside = await run(saveInstallment, invoice, { ...check, amount })
    await run(cancelRevenue, beside.revenue_id!)
    return plan(invoice)
  }
  expect(await payBeside(200)).toEqual(all)

  // The plan now asks for 999.99. That gap of one cent must not make the next 200 count as
  // planned.
  expect((await run(saveInstallment, invoice, { id: first.id, amount: 333.32 })).amount).toBe(333.32)
  expect(await payBeside(200)).toEqual(['333.32 pending', ...all.slice(1)])
})

test('a check completes the oldest installments once received, and reopens them when it bounces', async () => {
  const { run, plan, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  // Enters 500 for 2 March first and then 400 for 1 March, so that the order of entry differs from
  // the order of days.
  for (const date of [2, 1]) await run(saveInstallment, invoice, { amount: 100 * (date + 3), pay_at: day(date) })

  // The account given here gives way to that of the document: below, "walkIn" falls by 600 and
  // "otherIncome" does not appear.
  const check = { method: 'check', check_status: 'under_collect', payable: invoice, account: 'otherIncome' } as const
  const { id } = await run(saveRevenue, { ...check, amount: 600 })
  // 600 covers the 400 and 200 of the 500, which is split and leaves 300 pending.
  expect(await plan(invoice)).toEqual(['400 completed', '200 completed', '300 pending'])
  expect(await balances()).toEqual({ walkIn: 400, sales: -1000, checksIn: 600 })
  // The amount is spread over installments by now, so it can't be changed on the revenue itself.
  await expect(run(saveRevenue, { id, amount: 700 })).rejects.toMatchObject(refusal(texts.revenue_tied))

  // Only moves the 600 from checks to cash. The customer's debt fell when the check was received.
  await run(payments.collectRevenue, id)
  expect(await balances()).toEqual({ walkIn: 400, sales: -1000, [cash]: 600 })
  await run(cancelRevenue, id)
  // The 500 stays split in 200 and 300 after the check bounces.
  expect(await plan(invoice)).toEqual(['400 pending', '200 pending', '300 pending'])
  expect(await balances()).toEqual({ walkIn: 1000, sales: -1000 })
})

test('money that comes otherwise than planned, or after all, goes where whoever takes it says, and stays there when it is corrected', async () => {
  const { run, balances } = await books()
  const bank = {
    name: 'Nile Bank',
    currency: 'EGP',
    branch_name: 'Dokki',
    account_id: '1',
    iban_code: '1',
    swift_code: '1',
  }
  const [{ id: bank_account_id }] = await run(({ db }) => db.insert(bankAccounts).values(bank).returning())
  const invoice = await run(newDocument, 'invoice', {})
  await run(saveInstallment, invoice, { amount: 1000, bank_account_id })
  // Names no method, so the 300 goes to cash although the plan names the bank.
  await run(collect, [invoice], { amount: 300 })
  // Without an amount it takes the remaining 700, this time into the bank.
  const [{ id, revenue_id }] = await run(collect, [invoice], { method: 'money_transfer', bank_account_id })
  // Names no wallet: the corrected 600 must stay in the bank and not fall back to cash.
  await run(saveInstallment, invoice, { id, amount: 600 })
  expect(await balances()).toMatchObject({ [cash]: 300, 'Nile Bank': 600 })

  await run(cancelRevenue, revenue_id!)
  // The transfer was cancelled, so its bank no longer counts: the 600 comes as cash and joins the
  // 300.
  await run(saveInstallment, invoice, { id, ...completed })
  expect(await balances()).toEqual({ walkIn: 100, sales: -1000, [cash]: 900 })

  // A slip that is taken back leaves the plan as it was.
  const other = await run(newDocument, 'invoice', {})
  const planned = await run(saveInstallment, other, { amount: 1000, method: 'money_transfer', bank_account_id })
  // Here the bank was planned, not chosen on collecting, so it must outlast the step back to
  // pending.
  for (const status of ['completed', 'pending', 'completed'] as const)
    await run(saveInstallment, other, { id: planned.id, status })
  expect(await balances()).toEqual({ walkIn: 100, sales: -2000, [cash]: 900, 'Nile Bank': 1000 })
})

test('a discount that was taken back is not granted again when the money comes', async () => {
  const { run, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  // Settles the full 1000 as a discount, without any money.
  const [{ id, method }] = await run(collect, [invoice], { method: 'earned_discount' })
  // A program sends back all that it has read.
  await run(saveInstallment, invoice, { id, method, status: 'pending' })
  // Names no method. Had the discount stayed on the installment, this would book 1000 as a
  // discount again instead of cash.
  await run(saveInstallment, invoice, { id, ...completed })
  expect(await balances()).toEqual({ sales: -1000, [cash]: 1000 })

  // A former version kept the method.
  await run(saveInstallment, invoice, { id, status: 'pending' })
  // Puts the discount back on the pending installment; `correctOlderMethods` turns it into cash
  // only while the status is pending.
  await run(saveInstallment, invoice, { id, method })
  await run(correctOlderMethods)
  await run(saveInstallment, invoice, { id, ...completed })
  expect(await balances()).toEqual({ sales: -1000, [cash]: 1000 })
})

test('a typed revenue takes the place of the one that was made, if it fits', async () => {
  const { run, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  const { id } = await run(saveInstallment, invoice, { amount: 300, ...completed })
  // The first is one short of the 300 on the right account; the second has the amount but doesn't
  // name the account that owes the invoice.
  for (const unfit of [{ amount: 299, account: 'walkIn' }, { amount: 300 }] as const) {
    const revenue = await run(saveRevenue, unfit)
    await expect(run(saveInstallment, invoice, { id, revenue_id: revenue.id })).rejects.toMatchObject(
      refusal(texts.revenue_unfit),
    )
    // Deleted so that neither attempt shows in the balances below.
    await run(payments.deleteRevenue, revenue.id)
  }
  // More than the installment asks for is accepted: 350 replaces the 300, which leaves 650 owed.
  const revenue = await run(saveRevenue, { amount: 350, account: 'walkIn' })
  await run(saveInstallment, invoice, { id, revenue_id: revenue.id })
  expect(await balances()).toEqual({ walkIn: 650, sales: -1000, [cash]: 350 })
  // A typed revenue outlives its installment, so the balances stay the same.
  await run(cancelInstallment, id)
  expect(await balances()).toEqual({ walkIn: 650, sales: -1000, [cash]: 350 })
})

test('a foreign document that is settled leaves nothing on its party', async () => {
  const { run, dollarRate, balances } = await books()
  await dollarRate(51.337)
  const invoice = await run(newDocument, 'invoice', { total: 10, currency: 'USD', rate: 48.555 })
  for (const [amount, discount] of [
    [3.33, 0],
    [3.33, 0.5],
    [2.23, 0],
  ])
    await run(saveInstallment, invoice, { amount, discount, ...completed })
  // 3.33 + 3.33 + 2.23 = 8.89, exactly what the return of 1.11 leaves of 10.
  await run(changeDocument, invoice, { returns: [1.11] })
  // Sales are 485.55 - 53.90 at the document's rate, and the discount of 0.5 is 24.28 at that rate
  // too. The dollars are worth 170.95 + 145.28 + 114.48 at the day's rate, and the exchange
  // account takes the difference.
  expect(await balances()).toEqual({ sales: -431.65, [dollars]: 430.71, discountGiven: 24.28, exchange: -23.34 })

  const purchase = await run(newDocument, 'purchase', { total: 1, currency: 'USD', rate: 48.555, account: 'accrued' })
  // The last payment takes the 0.34 that is left. Rounded alone, 0.33 is worth 16.02 each time,
  // but 0.66 is worth 32.05, so `worthsAt` gives the second one 16.03.
  for (const amount of [0.33, 0.33, undefined]) await run(pay, purchase, { amount })
  expect(await balances()).not.toHaveProperty('accrued')
})

test('the installment of a cash sale follows its total until it is confirmed', async () => {
  const { run, plan, balances } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  await run(saveInstallment, invoice, { amount: 10 })
  const { id } = (await run(collectInCash, invoice))!
  // The installment follows the total of 800, not the 700 left after the return, so the customer
  // ends 100 in credit.
  await run(changeDocument, invoice, { total: 800, returns: [100] })
  expect(await plan(invoice)).toEqual(['800 completed'])
  expect(await balances()).toEqual({ walkIn: -100, sales: -700, [cash]: 800 })

  // Confirming fixes the installment, and with it the document: each change below must be refused.
  await run(saveInstallment, invoice, { id, confirmed_at: new Date() })
  for (const change of [{ total: 799 }, { state: 'canceled' }, { account: 'accrued' }, null] as const)
    await expect(run(changeDocument, invoice, change)).rejects.toHaveProperty('status')
  // Without the confirmation the sale can be cancelled, and its installment and bookings go with
  // it.
  await run(saveInstallment, invoice, { id, confirmed_at: null })
  await run(changeDocument, invoice, { state: 'canceled' })
  expect([await plan(invoice), await balances()]).toEqual([[], {}])
})

test('the cash of a sale does not make up for a check that has bounced', async () => {
  const { run, plan } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  const check = await run(saveRevenue, { amount: 300, method: 'check', payable: invoice, paid_at: day(1) })
  // The check holds 300, so the cash is the other 700.
  await run(collectInCash, invoice, { pay_at: day(2) })
  await run(cancelRevenue, check.id)
  // An empty change saves the invoice again, the moment at which its cash could wrongly grow to
  // 1000.
  await run(changeDocument, invoice, {})
  expect(await plan(invoice)).toEqual(['700 completed'])
})

test('nor for the cash of its order that finance has taken back', async () => {
  const { run, plan } = await books()
  const order = await run(newDocument, 'order', { total: 300 })
  const advance = (await run(collectInCash, order, { pay_at: day(1) }))!
  const invoice = await run(newDocument, 'invoice', { order })
  await run(collectInCash, invoice, { pay_at: day(2) })
  await run(cancelRevenue, advance.revenue_id!)
  await run(changeDocument, invoice, {})
  // Unlike the check above, the order's advance had an installment of its own, which is now
  // pending on the invoice.
  expect(await plan(invoice)).toEqual(['300 pending', '700 completed'])
})

test("an invoice takes its order's installments up to its total, and hands them back when it is canceled", async () => {
  const { run, plan, balances } = await books()
  const order = await run(newDocument, 'order', { total: 1200 })
  await run(saveInstallment, order, { amount: 200, pay_at: day(1) })
  const { id } = await run(saveInstallment, order, { amount: 1100, pay_at: day(2), ...completed })
  // An older version has booked an exchange difference with the order.
  const older = { date: day(2), currency: 'EGP', rate: 1, lines: [debit('walkIn', 9), credit('exchange', 9)] }
  await run(async context => {
    const source = { type: modelClass.scheduledPayment, id }
    await postJournal(context, source, 'scheduled_payment', { ...older, branch_id: await workingBranch(context) })
  })
  // Booking the installment again must also clear the older exchange difference of 9, which was
  // posted under the same source.
  await run(saveInstallment, order, { id, amount: 1000 })
  expect(await balances()).toEqual({ walkIn: -1000, [cash]: 1000 })

  const invoice = await run(newDocument, 'invoice', { total: 800, order })
  // The invoice takes 800 of the paid 1000, which is split; the other 200 and the pending 200 stay
  // with the order.
  expect([await plan(invoice), await plan(order)]).toEqual([['800 completed'], ['200 pending', '200 completed']])
  expect(await balances()).toEqual({ walkIn: -200, sales: -800, [cash]: 1000 })
  // Checks the SQL for lists as well: it must count the invoice's own 800 without the 200 left on
  // the order.
  const [paid] = await run(rowsOf, sql`select ${payments.paidOn(invoice.type, sql`${invoice.id}`)} as invoice`)
  expect(paid).toEqual({ invoice: 800 })

  await run(changeDocument, invoice, { state: 'canceled' })
  // The parts come back as they were split, 800 and 200, and are not joined again.
  expect(await plan(order)).toEqual(['200 pending', '800 completed', '200 completed'])
  expect(await balances()).toEqual({ walkIn: -1000, [cash]: 1000 })
})

test('where invoices are the base of collection, not even a cash order is paid before it is invoiced', async () => {
  const { run, plan } = await books()
  await run(({ db }) => db.insert(settings).values({ group: 'shared', key: 'collection_base', value: 'invoices' }))
  const order = await run(newDocument, 'order', {})
  // Must not fail here, but leave the 1000 as a pending installment.
  await run(collectInCash, order)
  expect(await plan(order)).toEqual(['1000 pending'])
  await expect(run(collect, [order], {})).rejects.toMatchObject(refusal(texts.collected_on_invoices))

  const invoice = await run(newDocument, 'invoice', { order })
  // Still names the order, but the money reaches its invoice.
  await run(collect, [order], {})
  expect(await plan(invoice)).toEqual(['1000 completed'])
})

test('one amount is spread over documents, the oldest first, and its discount by what each gets', async () => {
  const { run, plan } = await books()
  // The later invoice is made first and also listed first, so only the dates can put the other one
  // ahead.
  const [later, earlier] = [
    await run(newDocument, 'invoice', { date: day(9) }),
    await run(newDocument, 'invoice', { date: day(3) }),
  ]
  // Lists one invoice twice. Both together owe 2000; counted twice it would make 3000, and 2001
  // would pass.
  await expect(run(collect, [later, earlier, later], { amount: 2001 })).rejects.toMatchObject({ status: 422 })
  const paid = await run(collect, [later, earlier], { amount: 1250, discount: 125 })
  expect([await plan(earlier), await plan(later)]).toEqual([['1000 completed'], ['250 completed']])
  // A tenth of each share, 1000 and 250, in the order in which the documents were paid.
  expect(paid.map(({ discount }) => discount)).toEqual([100, 25])
})

test('what is overdue is what is planned for the past, and of an older document what no installment asks for', async () => {
  const { run } = await books()
  const invoice = await run(newDocument, 'invoice', {})
  // `due` stands in for what is owed, and `at` sets the caller's clock; the document itself falls
  // due on 10 March.
  const overdue = async (due: number, at: number) => {
    const amount = payments.overdueOn(
      invoice.type,
      sql`${invoice.id}`,
      sql`${due}::numeric`,
      sql`${day(10).toISOString()}::timestamptz`,
      { timeZone: 'UTC', backdated: day(at) },
    )
    return (await run(rowsOf, sql`select ${amount} as amount`))[0].amount
  }
  // With no installments nothing is overdue before the due date, and everything after it.
  expect([await overdue(1000, 9), await overdue(1000, 11)]).toEqual([0, 1000])
  for (const date of [5, 20]) await run(saveInstallment, invoice, { amount: 300, pay_at: day(date) })
  // On the 5th that day's installment has not ended yet. On the 11th its 300 is overdue, plus the
  // 1000 - 600 = 400 that nothing asks for. With 100 due, the result is capped at 100.
  expect([await overdue(1000, 5), await overdue(1000, 11), await overdue(100, 11)]).toEqual([0, 700, 100])
})

test('a payment is at most what is due, and fixes its document', async () => {
  const { run, balances } = await books()
  const purchase = await run(newDocument, 'purchase', { account: 'accrued' })
  const { id } = await run(pay, purchase, { amount: 900 })
  // Withheld tax settles 10 of the debt without touching cash, so 90 remains due.
  await run(pay, purchase, { amount: 10, method: 'deduction_taxes' })
  expect(await balances()).toEqual({ purchases: 1000, accrued: -90, [cash]: -900, taxWithheld: -10 })
  await expect(run(pay, purchase, { amount: 90.01 })).rejects.toMatchObject({ status: 422 })
  // 910 is paid, so a total of 909 is too low. A draft can't hold payments, and the account must
  // stay the one they were booked on.
  for (const change of [{ total: 909 }, { state: 'draft' }, { account: 'general' }] as const)
    await expect(run(changeDocument, purchase, change)).rejects.toHaveProperty('status')
  await run(payments.cancelPayment, id)
  // The 900 is due again, while the 10 of withheld tax stays booked.
  expect(await balances()).toEqual({ purchases: 1000, accrued: -990, taxWithheld: -10 })
})
