import { expect, test } from 'vitest'
import { fromMenu, load, openPage, owner, ownSuite, prepare } from './browser'

const someone = (name: string) => ({ ...owner(), email: `${name}@demo.example` })

test('a round also rates goals; an employee rates herself, and then her reviewer rates her', async () => {
  const at = await ownSuite()
  const { data: people } = await prepare('modules/human-resources/employees?search=Sara', undefined, at)
  const goal = { employee_id: people[0].member.id, name: 'Open a shop in Giza', progress: 100 }
  await prepare('modules/human-resources/ratings/employees/goals', goal, at)
  const hr = await openPage({ at, as: someone('huda') })
  await load(hr, '/hr/ratings/orders')
  await fromMenu(hr, /Half-Year Talks/, 'Edit')
  await hr.getByRole('dialog').getByRole('switch', { name: 'Rate Goals' }).click()
  await hr.getByRole('dialog').getByRole('button', { name: 'Edit' }).click()
  await hr.getByRole('dialog').waitFor({ state: 'hidden' })

  const sara = await openPage({ at, as: someone('sara'), width: 390 })
  await load(sara, '/hr/ratings/self')
  await sara.getByRole('button', { name: 'Start' }).click()
  const submit = sara.getByRole('button', { name: 'Submit' })
  await sara.getByText('Open a shop in Giza').waitFor()
  expect(await submit.isDisabled()).toBe(true)
  for (const [name, stars] of Object.entries({ Sales: 5, 'Customer care': 4, 'Open a shop in Giza': 2, English: 3 }))
    await sara
      .getByRole('slider', { name })
      .locator('.n-rate__item')
      .nth(stars - 1)
      .click()
  // 50 x 5, 50 x 4 and 100 x 2.
  await sara.getByText('3.3', { exact: true }).waitFor()
  await sara.getByLabel('Notes: Sales').fill('Best quarter so far')
  await submit.click()
  await sara.getByRole('button', { name: 'Review' }).waitFor()

  const mona = await openPage({ at, as: someone('mona') })
  await load(mona, '/hr/ratings/employees')
  const row = mona.getByRole('row', { name: /Sara Mostafa/ })
  await row.getByRole('button', { name: 'Review' }).click()
  await mona.getByText('Best quarter so far').waitFor()
  for (const name of ['Sales', 'Customer care', 'Open a shop in Giza', 'English']) {
    await mona.getByRole('slider', { name }).last().focus()
    for (let star = 0; star < 4; star++) await mona.keyboard.press('ArrowRight')
  }
  await mona.getByLabel('What should come next?').fill('A team of her own')
  await mona.getByRole('button', { name: 'Submit' }).click()
  await row.locator('.n-button--success-type').waitFor()
})
