/*
 * Checks expenses and their categories through the HTTP endpoints, as members with different apps
 * and keys would use them. The cases cover the two levels of categories, the checks on an expense,
 * and who may read, change and approve one. Each test sets up its own company and reads the
 * results from statuses and bodies.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const at = 'modules/common/cash/expenses'
const categories = `${at}-categories`
const date = '2026-03-01T10:00:00.000Z'

const withCategories = async () => {
  const here = await company()
  const add = async (name: string, more = {}) => (await here.owner.post(categories, { name, ...more })).body.data
  // Created one after the other, because the lists are sorted by id and the tests expect this
  // order.
  const [travel, meals] = [await add('Travel'), await add('Meals')]
  const [fuel, taxis] = [
    await add('Fuel', { parent_id: travel.id }),
    await add('Taxis', { parent_id: travel.id, active: false }),
  ]
  return { ...here, travel, meals, fuel, taxis }
}

test('categories are read level by level, have two levels, and stay while they are used', async () => {
  const { owner, travel, meals, fuel } = await withCategories()
  const names = async (path: string) => (await owner.get(categories + path)).body.data.map(({ name }: any) => name)
  expect(await names('/-1')).toEqual(['Travel', 'Meals'])
  expect(await names(`/${travel.id}`)).toEqual(['Fuel', 'Taxis'])
  // "Fuel" also contains an l, but this list holds main categories only.
  expect(await names('?search=l')).toEqual(['Travel', 'Meals'])
  expect(await names('/search?is_branch=true&search=tra')).toEqual(['Travel'])
  expect(await names(`/search?is_branch=false&parent_id=${meals.id}`)).toEqual([])
  // Taxis is inactive, so Fuel is the only subcategory left.
  expect((await owner.get(`${categories}/search?is_branch=false&active=true`)).body.data).toMatchObject([
    { name: 'Fuel', ancestors: [{ name: 'Travel' }] },
  ])

  await owner.post(at, { amount: 5, date, category_id: travel.id, subcategory_id: fuel.id })
  const answers = [
    await owner.post(categories, { name: 'Diesel', parent_id: fuel.id }),
    await owner.put(`${categories}/${fuel.id}`, { parent_id: meals.id }),
    await owner.delete(`${categories}/${fuel.id}`),
    await owner.delete(`${categories}/${meals.id}`),
  ]
  // In order: a third level is refused, a used category cannot move, a used one cannot be deleted,
  // and Meals, unused and without subcategories, can.
  expect(answers.map(({ status }) => status)).toEqual([422, 422, 409, 200])
})

test('an expense is rounded to the cent and filed under a category that fits', async () => {
  const { owner, travel, meals, fuel, taxis } = await withCategories()
  // In binary 10.005 is slightly less than written, so `toFixed(2)` would give 10.00. The expected
  // 10.01 shows that the decimal value is what gets rounded.
  const sound = { amount: 10.005, date, category_id: travel.id, subcategory_id: fuel.id }
  const { data } = (await owner.post(at, sound)).body
  expect(data).toMatchObject({ amount: 10.01, member: { id: owner.id }, subcategory: { name: 'Fuel' } })

  // Each change is sent alone against the same sound expense and must name exactly one field.
  // 0.001 rounds to zero, Fuel does not belong to Meals, Fuel is no main category, and Taxis is
  // inactive.
  const faults: [object, string][] = [
    [{ amount: 0.001 }, 'amount'],
    [{ date: null }, 'date'],
    [{ category_id: meals.id }, 'subcategory_id'],
    [{ category_id: fuel.id, subcategory_id: null }, 'category_id'],
    [{ subcategory_id: taxis.id }, 'subcategory_id'],
  ]
  for (const [change, field] of faults)
    expect(Object.keys((await owner.put(`${at}/${data.id}`, change)).body.errors)).toEqual([field])

  // An inactive category is refused as a new choice, as with Taxis above, but an expense already
  // filed there can still be saved.
  await owner.put(`${categories}/${fuel.id}`, { active: false })
  expect((await owner.put(`${at}/${data.id}`, { ...sound, notes: 'Still filed there' })).status).toBe(200)
})

test('admins of the app keep all expenses, and another amount needs a new approval', async () => {
  const { member } = await company()
  const clerk = await member({ apps: ['expenses'], keys: ['common_expenses_create'] })
  const admin = await member({ apps: ['expenses'], keys: ['admin'] })
  const stranger = await member({ apps: ['crm'], keys: ['admin', 'common_expenses_create'] })
  const asked = await member()
  const { id, approval } = (await clerk.post(at, { amount: 50, date, approvers_ids: [admin.id, asked.id] })).body.data
  // This member has no key for expenses; being asked for approval is enough to read this one.
  expect((await asked.get(`${at}/${id}`)).body.data).toMatchObject({ amount: 50, is_of_others: true })

  // The clerk may create but not read or change, even his own expense. The approver may not edit,
  // the admin lacks the key to create, and the stranger's keys are for another app.
  const refused = [
    await clerk.get(at),
    await clerk.get(`${at}/${id}`),
    await asked.put(`${at}/${id}`, { amount: 1 }),
    await clerk.put(`${at}/${id}`, { amount: 1 }),
    await clerk.delete(`${at}/${id}`),
    await admin.post(at, { amount: 1, date }),
    await stranger.get(at),
    await stranger.get(`${categories}/-1`),
  ]
  expect(refused.map(({ status }) => status)).toEqual(refused.map(() => 403))

  await admin.put(`modules/common/resources/approvals/${approval.id}/approve`)
  const approvedAfter = async (change: object) =>
    (await admin.put(`${at}/${id}`, change)).body.data.approval.approved_at
  // The same amount with other notes keeps the approval; going from 50 to 500 takes it away.
  expect(await approvedAfter({ amount: 50, notes: 'Taxi' })).not.toBeNull()
  expect(await approvedAfter({ amount: 500 })).toBeNull()
  expect((await admin.delete(`${at}/${id}`)).status).toBe(200)
})
