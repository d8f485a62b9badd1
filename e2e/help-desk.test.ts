/*
 * Tickets are followed through both sides of the help desk, the customer's portal and the pages of
 * the members. The first test keeps two browser pages open and passes one ticket back and forth
 * between them, so each side waits until its change has reached the server before the other one
 * reads. The second creates a customer without a login, gives him one from inside the unsaved
 * ticket and checks that the saved ticket belongs to it.
 */
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

/**
 * Held in memory and handed to the file chooser as it is, so the test needs no picture on the
 * disk.
 */
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('a customer writes a ticket with a picture, a member answers and resolves it, and then nobody writes any more', async () => {
  const portal = await openPage({ as: { ...owner(), email: 'portal@demo.example' }, width: 390 })
  await load(portal, '/hd/users/tickets')
  await portal.getByRole('button', { name: 'Add New' }).click()
  const form = portal.getByRole('dialog')
  await form.getByLabel('Title').fill('Cracked glass shelf')
  await choose(portal, form.getByRole('combobox', { name: 'Category' }), 'Repairs')
  await form.getByLabel('Message').fill('It broke on the first day.')
  // The chooser is awaited before the click that opens it, since the event would otherwise be
  // missed.
  const chooser = portal.waitForEvent('filechooser')
  await form.getByText('Upload', { exact: true }).click()
  await (await chooser).setFiles({ name: 'shelf.png', mimeType: 'image/png', buffer: picture })
  // The counter shows that the form has taken the picture; saving sooner might send the ticket
  // without it.
  await form.getByText('(1 of 3)').waitFor()
  await form.getByRole('button', { name: 'Save and Close' }).click()
  await form.waitFor({ state: 'hidden' })

  const page = await openPage({ as: { ...owner(), email: 'layla@demo.example' } })
  await load(page, '/hd/members/tickets')
  await fromMenu(page, /Cracked glass shelf/, 'View')
  const ticket = page.getByRole('dialog')
  await ticket.getByRole('button', { name: 'Edit', exact: true }).click()
  await choose(page, ticket.getByRole('combobox', { name: 'Assigned Member' }), 'Layla')
  await choose(page, ticket.getByRole('combobox', { name: 'Labels' }), 'Warranty')
  await ticket.getByRole('button', { name: 'Update', exact: true }).click()
  // The 'Edit' button returns when the update is through, and only then is the answer written.
  await ticket.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  await ticket.getByPlaceholder(/Write/).fill('A new one leaves today.')
  await ticket.getByRole('button', { name: 'Send' }).click()
  await ticket.getByRole('log').getByText('A new one leaves today.').waitFor()
  const resolved = page.waitForResponse(/resolve$/)
  await ticket.getByRole('button', { name: 'Resolve' }).click()
  // The portal is loaded next and must find the ticket resolved already, so the server's answer is
  // awaited and not just the click.
  await resolved

  await load(portal, '/hd/users/tickets')
  await portal.locator('.opener').first().click()
  await portal.locator('.n-dropdown-option-body:visible', { hasText: 'View' }).dispatchEvent('click')
  await portal.getByRole('log').getByText('A new one leaves today.').waitFor()
  await portal.getByText(/closed tickets/).waitFor()
  // Counting does not wait, so it is meaningful only after the notice about closed tickets has
  // appeared. Before that, the field could be missing simply because nothing was drawn yet.
  expect(await portal.getByPlaceholder(/Write/).count()).toBe(0)

  await load(page, '/hd/members/reports/member-statistics')
  await page.getByRole('row', { name: /Layla/ }).waitFor()
})

test('a customer who gets his login while his ticket is written sees that ticket', async () => {
  const page = await openPage({ as: owner(), expected: /409/ })
  for (const leave of ['Close', 'Update']) {
    const company_name = `Brass Lamps ${leave}`
    const contact = {
      name: 'Hoda',
      email: `${leave}@lamps.example`.toLowerCase(),
      contact_phone: `+20111777000${leave.length}`,
    }
    await prepare('modules/common/resources/customers', {
      company_name,
      country_code: 'EG',
      referral: 'other',
      contacts: [contact],
    })
    await load(page, '/hd/members/tickets')
    await page.getByRole('button', { name: 'Add New' }).click()
    const form = page.getByRole('dialog', { name: 'Create Ticket' })
    await choose(page, form.getByRole('combobox', { name: 'Customer' }), company_name)
    await form.getByText('Customer has no internal user').waitFor()
    await form.getByRole('button', { name: 'Customer Details' }).click()
    const details = page.getByRole('dialog', { name: 'Customer Details' })
    await details.getByText('Portal Login').click()
    await details.getByLabel('Password').click()
    await page.keyboard.type('Felucca-2026')
    await details.getByRole('button', { name: 'Create Internal User' }).click()
    // The email appears in the details once the login has been created, so neither way of leaving
    // can overtake it.
    await details.getByText(contact.email).waitFor()
    await details.getByRole('button', { name: leave, exact: true }).click()
    await details.waitFor({ state: 'hidden' })

    await form.getByLabel('Title').fill('Dim lamp')
    await choose(page, form.getByRole('combobox', { name: 'Category' }), 'Repairs')
    await choose(page, form.getByRole('combobox', { name: 'Labels' }), 'Warranty')
    await form.getByLabel('Message').fill('It glows, but hardly.')
    // Listening starts only now because creating the login sends a request too, and the first POST
    // from here on has to be the ticket's.
    const saved = page.waitForResponse(response => response.request().method() === 'POST')
    await form.getByRole('button', { name: 'Save and Close' }).click()
    // When the form was opened the customer had no user; a number here means that the ticket was
    // saved with the login made in between.
    expect((await (await saved).json()).data).toMatchObject({ name: company_name, user_id: expect.any(Number) })
  }
})
