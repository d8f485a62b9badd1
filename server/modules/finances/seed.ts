/*
 * Fills the sample company with about a year of finances by posting to the same endpoints that
 * members use, on past days. The wallets and the income account come first, because the later
 * entries refer to their ids and codes. Then follow the regular bills, a tenant who pays by check
 * every 90 days, and a few recent entries that leave something open in the reports. The calls are
 * awaited one after another, so that they are booked in a fixed order.
 */
import { inArray } from 'drizzle-orm'
import { firstDay, type Seeding } from '../../core/seeding'
import { standardAccounts } from '../books'
import { costCenters } from '../books/tables'
import { customers } from '../customers/tables'

const resources = 'modules/common/resources'
const finances = 'modules/general-finances'

export const sample = async ({ context, db, as, grant, daysAgo, monthly, random, branches, memberId }: Seeding) => {
  await grant('youssef', {
    'general-finances': [
      'gf_view_payments',
      'gf_modify_payments',
      'gf_view_revenues',
      'gf_modify_revenues',
      'gf_view_expenses',
      'gf_modify_expenses',
      'gf_view_reports',
      'common_view_treasuries',
      'common_create_treasuries',
      'common_update_treasuries',
      'common_view_bank_accounts',
      'common_create_bank_accounts',
      'common_update_bank_accounts',
    ],
  })
  const [cairo, alexandria] = branches
  // Acts as the accountant on a past day, in the first branch unless another one is given.
  const accountant = (days: number, branch = cairo) => as('youssef', { on: daysAgo(days), branch })

  const treasury = (name: string, opening_balance: number, branch = cairo, more = {}) =>
    as('omar', { on: daysAgo(firstDay), branch }).post(`${resources}/treasuries`, {
      name,
      opening_balance,
      currency: 'EGP',
      active: true,
      ...more,
    })
  const cash = await treasury('Cairo Cash Box', 240_000)
  const cashInAlexandria = await treasury('Alexandria Cash Box', 25_000, alexandria)
  await treasury('Dollar Cash Box', 5000, cairo, { currency: 'USD' })
  // The treasury endpoint ties members to a treasury only when an owner sends them.
  const petty = await treasury('Petty Cash', 30_000, cairo, { members_ids: [await memberId('youssef')] })
  const bank = await as('omar', { on: daysAgo(firstDay) }).post(`${resources}/bank-accounts`, {
    name: 'Delta Commercial Bank',
    branch_name: 'Heliopolis',
    currency: 'EGP',
    opening_balance: 700_000,
    account_id: '0100023456789',
    iban_code: 'EG380019000500000100023456789',
    swift_code: 'DLTAEGCX',
  })

  // These are account codes for `ga_account_code`. The courier bill below has none and leaves the
  // choice to the endpoint.
  const [rent, salaries, utilities, marketing] = ['522', '523', '524', '525']
  const sublease = await accountant(firstDay).post('modules/ga/accounts', {
    code: '47',
    name: { en: 'Sublease Income', ar: 'إيرادات التأجير من الباطن' },
    is_debtor: 0,
    is_branch: 1,
    parent_id: (await standardAccounts(context)).income,
    branch_id: cairo,
  })
  // The order matters: `byOffices` gives 70 percent to the first center and 30 to the second, by
  // index.
  const centers = await db
    .select()
    .from(costCenters)
    .where(inArray(costCenters.code, ['11', '12']))
    .orderBy(costCenters.code)

  const inBank = { bank_account_id: bank.id }
  const tenant = {
    name: 'Horus Design Studio',
    ga_account_code: sublease.code,
    amount: 9000,
    notes: 'Rent of the upper floor',
  }
  // `days` is the age of the check, which falls due 14 days after it was written. One written 10
  // days ago is therefore due in 4 days. The number grows with time: 704130 for the check of 370
  // days ago, 704220 for that of 280 days ago.
  const byCheck = (days: number) => ({
    ...inBank,
    method: 'check',
    check_status: 'under_collect',
    details: { check_number: String(704_500 - days) },
    due_date: daysAgo(days - 14)
      .toISOString()
      .slice(0, 10),
  })
  const transfer = { ...inBank, method: 'money_transfer' }
  // The shares must add up to 100 and there are just two, so a third center would get no
  // percentage.
  const byOffices = centers.map(({ id }, index) => ({ center_id: id, percentage: [70, 30][index] }))
  // `days` says how long ago a bill was paid. It is taken off again before the bill is posted.
  const bills = [
    ...monthly(1).map(days => ({
      days,
      ...transfer,
      ga_account_code: rent,
      amount: 12_000,
      notes: 'Office rent',
      centralized_costs: byOffices,
    })),
    ...monthly(9).map(days => ({
      days,
      treasury_id: petty.id,
      ga_account_code: utilities,
      amount: 1200 + Math.round(random() * 90_000) / 100,
      notes: 'Electricity, water and internet',
    })),
    ...monthly(27).map(days => ({
      days,
      treasury_id: cash.id,
      ga_account_code: salaries,
      amount: 64_000,
      notes: 'Salaries',
    })),
    ...[320, 230, 140, 50].map(days => ({
      days,
      ...transfer,
      ga_account_code: marketing,
      amount: 9500,
      notes: 'Advertising of the quarter',
    })),
    { days: 0, treasury_id: petty.id, amount: 320, notes: 'Courier' },
  ]
  // Sorts the mixed lists from the oldest bill to the newest, so that they are entered in the
  // order in which they happened.
  for (const { days, ...bill } of bills.sort((one, other) => other.days - one.days))
    await accountant(days).post(`${finances}/expenses`, bill)

  // Runs for 370, 280, 190, 100 and 10 days ago.
  for (let days = 370; days > 0; days -= 90) {
    const { id } = await accountant(days).post(`${finances}/revenues`, {
      ...tenant,
      ...byCheck(days),
      amount_text: 'Nine thousand Egyptian pounds',
    })
    // Collected on the due date. The check of 10 days ago is not due yet, so it stays under
    // collection and gives the report on checks something to show.
    if (days > 14) await accountant(days - 14).post(`${finances}/revenues/${id}/collect`)
  }

  await accountant(9, alexandria).post(`${finances}/expenses`, {
    treasury_id: cashInAlexandria.id,
    amount: 850,
    notes: 'Cleaning',
  })
  // Written 6 days ago and due in 8, so this outgoing check is open as well.
  await accountant(6).post(`${finances}/expenses`, {
    ...byCheck(6),
    amount: 6400,
    notes: 'Maintenance of the air conditioning',
  })
  await accountant(0).post(`${finances}/payments`, {
    type: 'none',
    treasury_id: cash.id,
    amount: 1500,
    notes: 'Chamber of commerce fees',
  })
  await accountant(0).post(`${finances}/revenues`, {
    treasury_id: cash.id,
    amount: 2300,
    name: 'El Amal Recycling',
    notes: 'Old pallets and cartons',
    amount_text: 'Two thousand three hundred Egyptian pounds',
  })
  // The first customer pays 2,500 twelve days ago and the second 5,000 five days ago. With fewer
  // customers there are fewer receipts.
  for (const [index, { id, company_name }] of (
    await db.select().from(customers).orderBy(customers.id).limit(2)
  ).entries())
    await accountant(12 - index * 7).post('modules/common/cash/receipts', {
      customer_id: id,
      company_name,
      amount: 2500 * (index + 1),
      contents: 'On account of open invoices',
    })
}
