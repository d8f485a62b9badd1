/*
 * Changes two printer settings as the owner, then opens the same settings as another member, who
 * must see the new value with its controls locked. The member's page is opened only after both
 * changes are confirmed as saved.
 */
import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'

test('a setting changed by the owner reaches a member, who can look at it but not change it', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/settings')
  await page.getByText('Printing', { exact: true }).click()
  await page.locator('.setting', { hasText: 'Printer Type' }).locator('.n-base-selection').click()
  await page.getByText('USB (58/80mm)').click()
  await page.getByText('Saved successfully').waitFor()
  await page.getByText('58mm', { exact: true }).click()
  // The first notice can still be on the page, so a wait for the text alone could end before the
  // second change is saved.
  await page.getByText('Saved successfully').nth(1).waitFor()

  const member = await openPage({ as: { ...owner(), email: 'youssef@demo.example' } })
  await load(member, '/settings/printing')
  await member.getByText('You can view these settings').waitFor()
  expect(await member.getByRole('radio', { name: '58mm' }).isChecked()).toBe(true)
  expect(await member.getByRole('radio', { name: '80mm' }).isDisabled()).toBe(true)
  expect(await member.getByText('Integrations', { exact: true }).count()).toBe(0)
  await load(member, '/settings/security')
  await member.getByText('have access to these settings').waitFor()
})
