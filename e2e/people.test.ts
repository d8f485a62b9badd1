/*
 * Follows an employee from his login account to his printed contract, with three people in browser
 * sessions of their own: one who keeps the personnel records, the employee, and the owner who
 * approves. Accounts and teams are prepared through the API, the rest is done on the pages. The
 * order matters: the loan has to be approved and then executed before the salary can collect it,
 * and the contract needs the field and the template made just before.
 */
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, prepare } from './browser'

test('somebody is hired, gets a loan, and pays it back with his salary; his contract is printed', async () => {
  const person = { first_name: 'Nabil', last_name: 'Sharif', email: 'nabil@demo.example', password: 'Nabil-pass-1' }
  const { data: user } = await prepare('modules/common/resources/users', { ...person, gender: 'male' })
  // This is the one permission he is given, so his later steps on the loan page have to work with
  // it.
  const rights = { apps: ['human-resources'], permissions: { 'human-resources': ['hr_view_loan_orders'] } }
  const { data: member } = await prepare('modules/team/members', { user_id: user.id, skip_invite: true, ...rights })
  const { data: teams } = await prepare('modules/team/teams')
  // Found by its view, so the test does not depend on the ids of the sample data.
  const top = teams.find(({ view }: { view: string }) => view === 'hr')
  await prepare('modules/team/teams', { name: 'Drivers', parent_team_id: top.id, member_ids: [member.id] })

  // The spread replaces the email alone, so this account has to share the owner's password.
  const hr = await openPage({ as: { ...owner(), email: 'huda@demo.example' }, pdfViewer: true })
  const dialog = hr.getByRole('dialog')
  // Names match in part, so "Add" would also fit "Add New" on the page behind; the last match is
  // taken as the one in the open dialog.
  const button = (name: string) => hr.getByRole('button', { name }).last()

  await load(hr, '/hr/departments')
  await button('Add New').click()
  await dialog.getByLabel('Name').fill('Delivery')
  await button('Create').click()
  await hr.getByText('Delivery').waitFor()

  await load(hr, '/hr/employees')
  await button('Add New').click()
  await dialog.getByLabel('Name').fill('Nabil Sharif')
  await choose(hr, dialog.getByLabel('Login Account'), 'Nabil')
  await dialog.getByLabel('Job Title').fill('Driver')
  await dialog.getByText('Payroll', { exact: true }).click()
  await dialog.getByLabel('Basic Salary').fill('9000')
  await button('Save').click()
  await hr.locator('article', { hasText: 'Nabil Sharif' }).waitFor()

  const nabil = await openPage({ as: person })
  await load(nabil, '/hr/orders/loans')
  await nabil.getByRole('button', { name: 'Add New' }).click()
  const order = nabil.getByRole('dialog')
  await order.getByLabel('Loan').fill('1200')
  await order.getByLabel('Ends At').click()
  // The 15th of the next month exists in every month and lies ahead on whatever day the test runs.
  await nabil.getByRole('button', { name: 'Next month' }).click()
  // The clock below the days may show the same number, so the first one is used.
  await nabil.locator('.dp--menu').getByText('15', { exact: true }).first().click()
  await order.locator('button.add').click()
  // One payment over the full 1200, so a single salary can pay back the whole loan.
  await order.last().getByLabel('Payment Amount').fill('1200')
  await nabil.getByRole('button', { name: 'Create' }).click()
  await nabil.getByRole('button', { name: 'Add' }).last().click()
  await nabil.getByRole('row', { name: /Nabil Sharif.*Not Approved/ }).waitFor()

  // The loan passes through three states, each set by somebody else: Not Approved when Nabil asks
  // for it, Execution Pending once the owner approves, and Execution Approved after the next step.
  const omar = await openPage({ as: owner() })
  await load(omar, '/hr/orders/loans')
  await fromMenu(omar, /Nabil/, 'Edit')
  await omar.getByRole('dialog').getByText('Approval', { exact: true }).click()
  await omar.getByRole('button', { name: 'Approve' }).click()
  await omar.getByRole('row', { name: /Nabil Sharif.*Execution Pending/ }).waitFor()

  await load(hr, '/hr/orders/loans')
  await fromMenu(hr, /Nabil/, 'Edit')
  await dialog.getByText('Approval', { exact: true }).click()
  await choose(hr, dialog.getByRole('combobox', { name: 'Execution Status' }), 'Execution Approved', { typed: false })
  await button('Update').click()
  await hr.getByRole('row', { name: /Nabil Sharif.*Execution Approved/ }).waitFor()

  await load(hr, '/hr/salaries')
  await button('Add New').click()
  await choose(hr, dialog.getByLabel('Employee'), 'Nabil')
  // The form fills this in by itself after the employee is chosen, so the test polls for it
  // instead of typing.
  await expect.poll(() => dialog.getByLabel('Loan').inputValue()).toBe('1200')
  // The 770 in the sum below is 11 % of this wage. The net salary is then 9,000 - 770 - 458.5 -
  // 1,200 = 6,571.5.
  await dialog.getByLabel('Insurable Wage').fill('7000')
  await button('Calculate Tax').click()
  // (9,000 x 12 - 770 x 12 - 20,000) are 78,760 a year, of which 5,502 are tax.
  await expect.poll(() => dialog.getByLabel('Tax').last().inputValue()).toBe('458.5')
  await dialog.getByText('Net Salary: 6,571.5').waitFor()
  await button('Add').click()
  await fromMenu(hr, /Nabil Sharif/, 'Payslip')
  await dialog.getByRole('row', { name: /Net Salary 6,571.5/ }).waitFor()
  const payslip = await openedBy(hr, () => dialog.getByRole('button', { name: 'Print' }).click())
  // Latin-1 turns each byte into one character, so the binary parts of the PDF do no harm. The
  // `\b` leaves out `/Type /Pages`, the node above the pages, and so the payslip must fit on one
  // page.
  expect(payslip.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(1)
  const { data: loans } = await prepare('modules/human-resources/loan-orders')
  expect(loans[0]).toMatchObject({ employee: { name: 'Nabil Sharif' }, collection: 1200 })

  await load(hr, '/hr/contracts/fields')
  await button('Add New').click()
  await dialog.getByLabel('Arabic Name').fill('السيارة')
  await dialog.getByLabel('English Name').fill('Vehicle')
  await button('Save and Close').click()
  await hr.getByRole('row', { name: /Vehicle/ }).waitFor()
  await load(hr, '/hr/contracts/templates')
  await button('Add New').click()
  await hr.getByLabel('Name').fill('Drivers')
  await hr.locator('.n-tabs-tab', { hasText: 'Template' }).click()
  await hr.locator('.jodit-wysiwyg').click()
  for (const [typed, label] of [
    ['For @Employee', 'Employee Name'],
    ['with @Vehicle', 'Vehicle'],
  ]) {
    await hr.keyboard.type(typed)
    // Enter picks the highlighted suggestion, so it has to wait until the right one is
    // highlighted.
    await hr.locator('li.chosen', { hasText: label }).waitFor()
    await hr.keyboard.press('Enter')
  }
  await button('Save and Return').click()
  await hr.getByRole('cell', { name: 'Drivers' }).waitFor()

  await load(hr, '/hr/contracts/permanent')
  await button('Add New').click()
  await choose(hr, dialog.getByLabel('Employee'), 'Nabil')
  await choose(hr, dialog.getByLabel('Contract Template'), 'Drivers')
  // The contract needs a notice period, which is on another tab.
  await button('Save and Close').click()
  await dialog.getByLabel('Notice Period').fill('A month')
  // Inserted as markup, the angle brackets would disappear from the print; the last check wants
  // them as text.
  await dialog.getByLabel('Vehicle').fill('<Van 4>')
  await button('Save and Close').click()
  await fromMenu(hr, /Nabil Sharif/, 'Print')
  // `\s` also accepts a no-break space. No space was typed before "with", so the one after the
  // name has to come from inserting the employee field.
  await hr.getByText(/^For\sNabil Sharif\swith\s<Van 4>\s*$/).waitFor()
})
