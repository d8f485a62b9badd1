/*
 * Plays through the help desk as customers, staff and owner, from the first ticket to its
 * archiving. Customers and staff reach the same tickets by different paths, so many steps write on
 * one side and read on the other. Where time matters, the tests change the stored dates directly
 * instead of waiting. Within a test the steps build on each other, so their order counts.
 */
import type { PermissionKey } from '@contract/apps'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { customerWithLogin } from '../../testing/portal'
import { company } from '../../testing/suite'
import { teamMembers, teams } from '../team/tables'
import { archiveQuietTickets } from './messages'
import { ticketMessages, tickets } from './tables'

const staff = 'modules/hd/members'
const portal = 'modules/hd/users/tickets'
const uploads = 'modules/common/fm/entries/public'
const rights: PermissionKey[] = ['hd_view_tickets', 'hd_create_tickets', 'hd_update_tickets', 'hd_view_reports']
/**
 * Gives the name in both languages, because a class with only one of them is refused.
 */
const named = (name: string) => ({ translations: { en: { name }, ar: { name: `ال${name}` } } })
const statusesOf = (answers: { status: number }[]) => answers.map(({ status }) => status)

/**
 * Prepares a company with one category and a clerk who has the usual rights. The letter is the
 * smallest ticket that a customer can send.
 */
const open = async () => {
  const here = await company()
  const category_id = (await here.owner.post(`${staff}/categories`, named('Repairs'))).body.data.id as number
  const clerk = await here.member({ apps: ['hd'], keys: rights })
  return { here, category_id, clerk, letter: { title: 'Lamp', message: 'It is dark', category_id } }
}

const picture = (
  content = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
) => {
  const form = new FormData()
  form.append('file', new File([content], 'lamp.png', { type: 'image/png' }))
  return form
}

// No category is created here, so the test fails if a company starts without one.
test('customers of a new company find a category for their tickets', async () => {
  const here = await company()
  const lotus = await customerWithLogin(here, 'Lotus')
  const [{ id: category_id }] = (await lotus.get('modules/hd/users/categories')).body.data
  expect((await lotus.post(portal, { title: 'Lamp', message: 'It is dark', category_id })).status).toBe(200)
})

test('a customer writes with a picture, a member answers and resolves it, and then nobody writes any more', async () => {
  const { here, clerk, letter } = await open()
  const [lotus, palm] = [await customerWithLogin(here, 'Lotus'), await customerWithLogin(here, 'Palm')]
  const upload = async (caller = lotus) => (await caller.post(uploads, picture())).body.data.id as number
  const [own, foreign] = [await upload(), await upload(palm)]

  // These are fields that a customer has no say in. They do not cause an error but are ignored:
  // the ticket belongs to its writer, has no member, and is open with low priority.
  const claims = { ...letter, member_id: clerk.id, user_id: palm.user_id, priority: 'critical', status: 'closed' }
  // The file was uploaded by another customer, so it cannot be attached.
  expect((await lotus.post(portal, { ...letter, files_ids: [foreign] })).status).toBe(422)
  const { id, ...written } = (await lotus.post(portal, { ...claims, files_ids: [own] })).body.data
  expect(written).toMatchObject({
    user_id: lotus.user_id,
    member: null,
    priority: 'low',
    status: 'open',
    files: [{ id: own }],
  })
  // Labels are for the staff and are not shown to the customer.
  expect(written).not.toHaveProperty('labels')

  const [his, staffs] = [`${portal}/${id}`, `${staff}/tickets/${id}`]
  // A ticket of someone else answers 404, as if it did not exist. Using the paths of the other
  // side gives 403, except that a clerk who reads a ticket by the customer's path gets 404.
  expect(
    statusesOf([
      await palm.get(his),
      await palm.get(`${his}/messages`),
      await palm.post(`${his}/messages`, { message: 'Hello' }),
      await palm.put(his, letter),
      await palm.delete(his),
      await clerk.get(his),
      await clerk.post(portal, letter),
      await lotus.get(staffs),
      await lotus.post(`${staffs}/resolve`),
    ]),
  ).toEqual([404, 404, 404, 404, 404, 404, 403, 403, 403])

  // The update does not mention files, and the picture stays attached.
  expect((await clerk.put(staffs, { member_id: clerk.id })).body.data).toMatchObject({
    member: { id: clerk.user_id },
    files: [{ id: own }],
  })
  // An empty message is refused, but a blank is accepted and is read back below as an empty text.
  for (const message of ['', ' '])
    expect((await clerk.post(`${staffs}/messages`, { message })).status).toBe(message ? 200 : 422)
  await clerk.post(`${staffs}/messages`, { message: 'Try another bulb' })
  await lotus.post(`${his}/messages`, { message: 'It works' })
  const read = (await lotus.get(`${his}/messages`)).body.data
  // The newest message comes first.
  expect(read.map(({ message }: { message: string }) => message)).toEqual(['It works', 'Try another bulb', ''])
  expect(read[1].user).toMatchObject({ id: clerk.user_id, name: 'Mona Adel' })
  // The customer learns the name of the member who answered, but not the email address.
  expect(read[1].user).not.toHaveProperty('email')

  // Moves the start back by 90 minutes, so that the time to resolve has a value worth checking. It
  // is stored in seconds, hence the division by 60.
  await asOwner(here, ({ db }) => db.update(tickets).set({ created_at: sql`now() - interval '90 minutes'` }))
  // Both requests run at once and just one may succeed. Either can be the winner, so the statuses
  // are sorted before they are compared.
  const [first, second] = await Promise.all([clerk.post(`${staffs}/resolve`), clerk.post(`${staffs}/resolve`)])
  expect([first.status, second.status].sort()).toEqual([200, 409])
  const { status, resolve_time, resolved_at } = (await lotus.get(his)).body.data
  expect([status, Math.round(resolve_time / 60), !!resolved_at]).toEqual(['closed', 90, true])
  // Once closed, the ticket takes no more messages from either side.
  for (const [caller, at] of [
    [lotus, his],
    [clerk, staffs],
  ] as const)
    expect((await caller.post(`${at}/messages`, { message: 'One more thing' })).status).toBe(409)
  expect((await lotus.put(his, { title: 'Never mind' })).status).toBe(409)

  // The period lies long before the ticket. The statistics follow it and show nothing, while the
  // resolved tickets of the month ignore it and still count one.
  const overview = (await clerk.get(`${staff}/reports/overview?date_range[]=2020-01-01&date_range[]=2020-02-01`)).body
  expect(overview.ticketStatistics.closed).toEqual({ total: 0, resolved_minutes: 0 })
  expect(overview.monthlyResolvedTickets).toEqual([{ report_day: expect.stringMatching(/^\d\d-\d\d$/), total: 1 }])
  expect((await clerk.get(`${staff}/reports/overview`)).body.ticketStatistics.closed).toEqual({
    total: 1,
    resolved_minutes: 90,
  })

  // Deleting the ticket also removes its picture, so even the owner no longer finds the file.
  expect((await lotus.delete(his)).status).toBe(200)
  expect((await here.owner.get(`modules/common/fm/entries/${own}`)).status).toBe(404)
})

test('who of the staff sees and changes which tickets', async () => {
  const { here, clerk, letter } = await open()
  const [leader, reader] = [
    await here.member({ apps: ['hd'], keys: rights }),
    await here.member({ apps: ['hd'], keys: [...rights, 'hd_view_others_reports'] }),
  ]
  // The leader is in the upper team and the clerk in the team below, which lets the leader see the
  // clerk's tickets.
  await asOwner(here, async ({ db }) => {
    const [above] = await db.insert(teams).values({ name: 'Service' }).returning()
    const [below] = await db.insert(teams).values({ name: 'Desk', parent_id: above.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: above.id, member_id: leader.id },
      { team_id: below.id, member_id: clerk.id },
    ])
  })
  const write = async (title: string, member_id?: number, by = here.owner) =>
    (await by.post(`${staff}/tickets`, { ...letter, title, name: 'Hany', member_id })).body.data.id as number
  const ofOwner = await write('owner', here.owner.id)
  await write('clerk', clerk.id)
  await write('nobody')
  // Written by the clerk but assigned to the owner. The clerk still sees it as its writer, while
  // the leader does not.
  await write('handed', here.owner.id, clerk)

  // Lists from the oldest to the newest, so the expected titles stand in the order of writing.
  const titles = async ({ get }: typeof clerk) =>
    (await get(`${staff}/tickets?sort_by=created_at&sort_desc=asc&status=all`)).body.data.map(
      ({ title }: { title: string }) => title,
    )
  expect(await titles(clerk)).toEqual(['clerk', 'nobody', 'handed'])
  expect(await titles(leader)).toEqual(['clerk', 'nobody'])
  // The right to view the reports of others opens all four tickets for reading.
  expect(await titles(reader)).toEqual(['owner', 'clerk', 'nobody', 'handed'])
  const at = `${staff}/tickets/${ofOwner}`
  // The clerk cannot see the ticket and gets 404. The reader can see it, so the refused changes
  // answer 403.
  expect(
    statusesOf([
      await clerk.get(at),
      await reader.get(at),
      await reader.put(at, { title: 'mine' }),
      await reader.post(`${at}/messages`, { message: 'mine' }),
      await reader.post(`${at}/resolve`),
    ]),
  ).toEqual([404, 200, 403, 403, 403])

  await here.owner.post(`${at}/resolve`)
  const { reports } = (await reader.get(`${staff}/reports/member-statistics?per_page=1`)).body
  // Pages count members and not rows: the owner, the clerk and the tickets without a member make
  // three. The first page therefore has one member but two rows, as the owner has a closed and an
  // open ticket.
  expect(reports).toMatchObject({ total: 3, last_page: 3 })
  expect(reports.data.map(({ status, total }: Record<string, unknown>) => [status, total])).toEqual([
    ['closed', 1],
    ['open', 1],
  ])
})

test('a ticket names a login that the member may name, or a name; labels leave it, its category stays', async () => {
  const { here, clerk, letter, category_id } = await open()
  const lotus = await customerWithLogin(here, 'Lotus')
  const label = (await clerk.post(`${staff}/labels`, named('Urgent'))).body.data
  // Each body has a single fault, and the answer must name just that field.
  const faults: [object, string][] = [
    [{}, 'name'],
    [{ user_id: clerk.user_id }, 'user_id'],
    [{ name: 'Hany', label_ids: [label.id + 1] }, 'label_ids'],
    [{ name: 'Hany', files_ids: [1, 2, 3, 4] }, 'files'],
  ]
  for (const [more, field] of faults)
    expect(Object.keys((await clerk.post(`${staff}/tickets`, { ...letter, ...more })).body.errors)).toEqual([field])

  const body = { ...letter, user_id: lotus.user_id, name: 'Lotus', label_ids: [label.id] }
  const { id, labels } = (await clerk.post(`${staff}/tickets`, body)).body.data
  expect(labels).toEqual([{ id: label.id, name: 'Urgent' }])
  expect((await lotus.get(portal)).body.total).toBe(1)
  // Without the login the ticket still has its name, so the change is valid, and it disappears
  // from the customer's list.
  await clerk.put(`${staff}/tickets/${id}`, { user_id: null })
  expect((await lotus.get(portal)).body.total).toBe(0)

  const write = async () => (await lotus.post(portal, { ...letter, category_id })).status
  expect(await write()).toBe(200)
  // A category that is hidden can no longer be chosen for a new ticket.
  await here.owner.put(`${staff}/categories/${category_id}`, { is_visible: false })
  expect(await write()).toBe(422)

  await clerk.put(`${staff}/labels/${label.id}`, { is_visible: false })
  const found = async (query: string) => (await clerk.get(`${staff}/labels?${query}`)).body.total
  // Without a page the list serves a picker and leaves out hidden labels. With a page it is the
  // list for managing them, which still finds this one.
  expect([await found('search=urg'), await found('page=1&search=urg')]).toEqual([0, 1])
  expect((await clerk.post(`${staff}/labels`, { translations: { en: { name: 'Half' } } })).status).toBe(422)
  // The clerk lacks the right to delete labels. The owner can delete a label that is in use, but
  // not a category that still has tickets.
  expect(
    statusesOf([
      await clerk.delete(`${staff}/labels/${label.id}`),
      await here.owner.delete(`${staff}/labels/${label.id}`),
      await here.owner.delete(`${staff}/categories/${category_id}`),
    ]),
  ).toEqual([403, 200, 409])
  expect((await clerk.get(`${staff}/tickets/${id}`)).body.data).toMatchObject({
    labels: [],
    category: { name: 'Repairs' },
  })
})

test('a ticket that the staff has answered is archived after a quiet month, and opened again by a message', async () => {
  const { here, clerk, letter } = await open()
  const lotus = await customerWithLogin(here, 'Lotus')
  const ids: number[] = []
  // The three tickets end with a message of the staff, with one of the customer, and without any
  // message.
  for (const writers of [[lotus, clerk], [clerk, lotus], []]) {
    const { id } = (await lotus.post(portal, letter)).body.data
    for (const writer of writers)
      await writer.post(`${writer === clerk ? `${staff}/tickets` : portal}/${id}/messages`, { message: 'Hello' })
    ids.push(id)
  }
  // Runs the archiving before each reading, so the statuses show what it has just done.
  const statuses = async () => {
    await asOwner(here, archiveQuietTickets)
    const rows = await asOwner(here, ({ db }) => db.select().from(tickets).orderBy(tickets.id))
    return rows.map(({ status }) => status)
  }
  // Gives all messages the same age, so the order of their dates no longer tells who wrote last.
  const age = (days: number) =>
    asOwner(here, ({ db }) =>
      db.update(ticketMessages).set({ created_at: sql`now() - make_interval(days => ${days})` }),
    )
  await age(29)
  expect(await statuses()).toEqual(['open', 'open', 'open'])
  await age(31)
  // Only the ticket on which the staff had the last word is archived. The one that waits for an
  // answer and the one without messages stay open.
  expect(await statuses()).toEqual(['archived', 'open', 'open'])
  // The new message opens the ticket again, and the archiving that runs right after it leaves it
  // open.
  await lotus.post(`${portal}/${ids[0]}/messages`, { message: 'Still dark' })
  expect(await statuses()).toEqual(['open', 'open', 'open'])
})
