/*
 * Fills a sample company with cost centers, expense accounts and two manual journals, entered
 * through the API as the member `youssef`. The order matters: the journals refer to centers and
 * accounts by the ids that the earlier steps have put into `made`.
 */
import { firstDay, type Seeding } from '../../core/seeding'
import { standardAccounts } from '../books'

const centers = [
  ['1', 'Offices', { 11: 'Cairo Office', 12: 'Alexandria Office' }],
  ['2', 'Departments', { 21: 'Sales', 22: 'Administration' }],
] as const

const expenses = {
  522: { en: 'Rent', ar: 'الإيجار' },
  523: { en: 'Salaries', ar: 'الرواتب' },
  524: { en: 'Utilities', ar: 'المرافق' },
  525: { en: 'Marketing', ar: 'التسويق' },
}

export const sampleAccounting = async ({ context, as, grant, daysAgo, branches: [cairo] }: Seeding) => {
  // The rights come first, because the requests below are made in his name.
  await grant('youssef', { ga: ['ga_modify_accounts_tree', 'ga_modify_cost_centers', 'ga_view_reports'] })
  const youssef = as('youssef', { on: daysAgo(firstDay), branch: cairo })
  // Ids of the new centers and accounts by their code. The two share this record, so their codes
  // must differ.
  const made: Record<string, number> = {}

  for (const [code, name, below] of centers) {
    const { id } = await youssef.post('modules/ga/cost-centers', { code, name, is_primary: true })
    for (const [code, name] of Object.entries(below))
      made[code] = (await youssef.post('modules/ga/cost-centers', { code, name, parent_id: id })).id
  }
  const chart = await standardAccounts(context)
  for (const [code, name] of Object.entries(expenses)) {
    const account = { code, name, is_debtor: 1, is_branch: 1, parent_id: chart.generalExpenses, branch_id: cairo }
    made[code] = (await youssef.post('modules/ga/accounts', account)).id
  }

  // The shares add up to 100, so the two offices bear the whole amount between them.
  const byOffices = [
    { center_id: made[11], percentage: 70 },
    { center_id: made[12], percentage: 30 },
  ]
  const accruals = [
    [40, 'Trade fair stand, invoice to follow', { account_id: made[525], debit: 6500, cost_center_id: made[21] }],
    [
      9,
      'Electricity of the month',
      { account_id: made[524], debit: 2840.5, multi_centers: true, cost_centers: byOffices },
    ],
  ] as const
  // The credit repeats the debit of the line, which keeps each journal balanced.
  for (const [index, [days, notes, line]] of accruals.entries())
    await as('youssef', { on: daysAgo(days), branch: cairo }).post('modules/ga/journals', {
      code: `M-${index + 1}`,
      date: daysAgo(days),
      currency: 'EGP',
      notes,
      items: [line, { account_id: chart.accrued, credit: line.debit }],
    })
}
