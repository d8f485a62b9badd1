/*
 * Enters a customer by keyboard alone and checks the text of the focused control after the key
 * presses, as a screen reader would give it. The steps form one chain, since a key acts on
 * whatever control the former step left in focus. Leaving the half-filled form by Escape or by
 * going back in the history must first raise a question.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'
import { follow } from './walk'

/** What a screen reader says about the focused control. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const control = document.activeElement!
    const of = (name: string) =>
      document.getElementById(control.getAttribute(`aria-${name}`) ?? '-')?.textContent.trim()
    // The first source that exists wins, and may be a string or a label element; with none, the
    // control's own text serves as its name.
    const name = control.getAttribute('aria-label') ?? of('labelledby') ?? (control as HTMLInputElement).labels?.[0]
    const text = typeof name === 'string' ? name : (name ?? control).textContent
    // Trailing blanks and asterisks are cut, so "Status *" gives "Status". An active option goes
    // before a description: "Status: Prospect" with the list open, "Status: This field is
    // required." after a refused submit.
    return [text?.replace(/[\s*]+$/, '').trim(), of('activedescendant') ?? of('describedby')].filter(Boolean).join(': ')
  })

test('a customer is entered without a mouse, and no half of one is lost', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/resources/suppliers')
  const adding = page.getByRole('button', { name: 'Add New' })
  await adding.waitFor()
  await follow(page, '/resources/customers')
  // Suppliers has an "Add New" button too, and the locator is resolved anew at each use, so the
  // heading has to show before it is focused.
  await page.getByRole('heading', { name: 'Customers', exact: true }).waitFor()
  const told = (text: string) => expect.poll(() => focused(page)).toBe(text)
  const press = async (key: string, text: string) => {
    await page.keyboard.press(key)
    await told(text)
  }

  await adding.focus()
  await press('Enter', 'Customer Name')
  await page.keyboard.type('Zenith Lens')
  await press('Tab', 'Status')
  await press('Enter', 'Status: Prospect')
  await press('ArrowDown', 'Status: Customer')
  // Escape closes only the list, not the dialog.
  await press('Escape', 'Status')
  const goOn = async () => {
    await told('Keep Editing')
    await page.keyboard.press('Enter')
    await told('Status')
  }
  await page.keyboard.press('Escape')
  await goOn()
  await page.goBack()
  await goOn()

  await page.getByRole('button', { name: 'Add', exact: true }).focus()
  // The status is still empty, because Escape closed the list without choosing; submitting moves
  // the focus to that field.
  await press('Enter', 'Status: This field is required.')
  await press('Shift+Tab', 'Customer Name')
  await press('Shift+Tab', 'Basic')
  await press('ArrowRight', 'Details')
  await press('Enter', 'Details')
  await page.getByRole('combobox', { name: 'Date of Birth' }).waitFor()

  await press('Escape', 'Keep Editing')
  await press('Tab', 'Discard Changes')
  await press('Enter', 'Add New')

  await page.getByRole('button', { name: 'Actions' }).first().focus()
  await press('Enter', 'Actions')
  await press('ArrowDown', 'Edit')
  await press('Escape', 'Actions')
  expect(page.url()).toMatch(/customers$/)
})
