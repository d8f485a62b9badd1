/*
 * Runs the staff, portal and booking endpoints against a fresh company for each test. The first
 * two tests cover arranged meetings: who may name whom, what the portal shows, and who may answer
 * or move. The others share withLinks, which offers two customers a meeting with the same member,
 * and cover what a link reveals, how bookings collide and which input is refused. Booking times
 * are counted from the current date, because only times ahead can be booked.
 */
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { outbox } from '../../core/outbox'
import { customerWithLogin } from '../../testing/portal'
import { company } from '../../testing/suite'
import { notifications } from '../common/tables'
import { customers } from '../customers/tables'
import { bookMeeting } from './booking'

type Company = Awaited<ReturnType<typeof company>>

/**
 * The customer belongs to the owner unless more names another member, since it is spread last.
 */
const customerOf = async (here: Company, company_name: string, more = {}) => {
  const values = { company_name, country_code: 'EG', referral: 'Google', member_id: here.owner.id, ...more }
  return (await asOwner(here, ({ db }) => db.insert(customers).values(values).returning()))[0]
}

const portalCustomer = (here: Company, name: string, more = {}) =>
  customerWithLogin(here, name, { member_id: here.owner.id, ...more })

const staff = 'modules/common/customers/meetings'
const portal = 'modules/ciu/customers/meetings'
const times = { starts_at: '2026-03-02T10:00:00.000Z', ends_at: '2026-03-02T11:30:00.000Z' }
const statusesOf = (answers: { status: number }[]) => answers.map(({ status }) => status)

test('members arrange meetings among the customers that they may name', async () => {
  const here = await company()
  // Only the clerk has the key for arranging; the reader shows what happens without it.
  const [clerk, reader] = [await here.member({ keys: ['common_update_customers'] }), await here.member()]
  // Lotus belongs to the clerk and Palm to the owner, so Palm is the customer whom the clerk may
  // not pick.
  const [his, others] = [await customerOf(here, 'Lotus', { member_id: clerk.id }), await customerOf(here, 'Palm')]
  const sound = { name: 'Tender', host_id: his.id, ...times }

  // Each change breaks one rule of an otherwise sound meeting. Comparing the whole list of keys
  // also proves that no other field is blamed.
  const faults: [object, string][] = [
    [{ name: '' }, 'name'],
    [{ ends_at: '2026-03-02T09:00:00.000Z' }, 'ends_at'],
    [{ host_id: others.id }, 'host_id'],
    [{ participant_ids: [others.id] }, 'participant_ids'],
  ]
  for (const [change, field] of faults)
    expect(Object.keys((await clerk.post(staff, { ...sound, ...change })).body.errors)).toEqual([field])
  expect((await reader.post(staff, sound)).status).toBe(403)

  // The owner adds Palm, whom the clerk could not. The clerk can still save the meeting with Palm
  // in it, because former participants are not checked again. The accepted status that the owner
  // sent has no effect.
  const joined = { ...sound, participant_ids: [others.id] }
  const { id } = (await here.owner.post(staff, { ...joined, status: 'accepted' })).body.data
  expect((await clerk.put(`${staff}/${id}`, joined)).body.data).toMatchObject({ ...joined, status: 'pending' })

  // Palm only takes part, so searching for it as a host finds nothing. The reader may list, but
  // this host is not one of his customers.
  const found = async (query: string, caller = clerk) => (await caller.get(`${staff}?${query}`)).body.total
  expect([await found('host_name=lot'), await found('host_name=palm'), await found('', reader)]).toEqual([1, 0, 0])
})

test('in the portal customers see their own meetings, and only the host answers and moves one', async () => {
  const here = await company()
  const host = await portalCustomer(here, 'Lotus')
  // What the company keeps about a customer for itself. The guest gets these values so that their
  // absence from the host's view proves something.
  const noted = {
    notes: 'Pays late',
    class: 'C',
    rating: 2.5,
    campaign_name: 'Spring',
    marketing_provider: 'Bright Ads',
    company_state: 'black_listed',
  }
  const guest = await portalCustomer(here, 'Palm', {
    ...noted,
    cost: 987,
    national_id: '2950',
    custom: { field_0: 'Grade C' },
  })
  const stranger = await portalCustomer(here, 'Cedar')
  const meeting = { name: 'Tender', host_id: host.id, participant_ids: [guest.id], ...times }
  const at = `${portal}/${(await here.owner.post(staff, meeting)).body.data.id}`

  // The owner is let in but finds nothing, because the scope is false for a caller who is no
  // customer.
  for (const [caller, total] of [
    [host, 1],
    [guest, 1],
    [stranger, 0],
    [here.owner, 0],
  ] as const)
    expect((await caller.get(portal)).body.total).toBe(total)
  // Kept until the end of the test, where its updated_at has become outdated.
  const opened = (await host.get(at)).body.data
  const [card] = opened.participants
  expect(card).toMatchObject({ company_name: 'Palm', contacts: [] })
  for (const field of [...Object.keys(noted), 'cost', 'national_id']) expect(card).not.toHaveProperty(field)
  // The guest has a value in field_0, so the empty object shows that it was filtered out.
  expect(card.custom).toEqual({})

  const moved = { starts_at: '2026-03-03T10:00:00.000Z', ends_at: '2026-03-03T10:30:00.000Z' }
  // The stranger cannot see the meeting and gets 404, while the guest sees it but is not its host
  // and gets 403. The host has no access to the staff's list. Pending is no answer, and the last
  // request would end on 2 March a meeting that starts on 3 March.
  expect(
    statusesOf([
      await stranger.get(at),
      await stranger.post(at, moved),
      await guest.post(at, moved),
      await guest.post(`${at}/status`, { status: 'refused' }),
      await host.get(staff),
      await host.post(`${at}/status`, { status: 'pending' }),
      await host.post(at, { ...moved, ends_at: times.ends_at }),
    ]),
  ).toEqual([404, 404, 403, 403, 403, 422, 422])

  // A refusal is not final: the host can accept afterwards. Moving the meeting then keeps that
  // status, and the name sent along is ignored.
  await host.post(`${at}/status`, { status: 'refused' })
  await host.post(`${at}/status`, { status: 'accepted' })
  expect((await host.post(at, { ...moved, name: 'Mine' })).body.data).toMatchObject({
    ...moved,
    name: 'Tender',
    status: 'accepted',
    rescheduled_at: expect.any(String),
  })
  // It was changed since he opened it.
  expect((await host.post(at, { ...moved, unchanged_since: opened.updated_at })).status).toBe(409)
})

const booking = 'modules/common/resources/customers/meetings'
const day = 24 * 3600_000
/**
 * Rounds up to the next midnight in UTC and adds a day: on a Monday at 15:00 this is Wednesday at
 * 00:00. It therefore lies at least 24 hours ahead, whenever the tests run.
 */
const midnight = Math.ceil(Date.now() / day) * day + day
/**
 * Fractions are parts of an hour, so at(10.5) is 10:30, and at(9, 1) is nine o'clock a day later.
 */
const at = (hours: number, days = 0) => new Date(midnight + days * day + hours * 3600_000).toISOString()
/**
 * The markup in the name shows later whether the mail escapes it.
 */
const request = { name: '<b>Hany</b>', phone_number: '0100', emails: ['hany@lotus.example'], starts_at: at(9) }

/** The owner can be booked from nine to eleven on the weekday of the day after tomorrow. */
const withLinks = async () => {
  const here = await company()
  const range = { week_day: new Date(midnight).getUTCDay(), start: at(9), end: at(11), time_zone: 'UTC' }
  await here.owner.post('modules/team/members/settings/appointment-availabilities', { availabilities: [range] })
  // The id in the answer is the secret of the link. The member works with path, the visitor with
  // at.
  const offer = async (name: string) => {
    const path = `modules/common/resources/customers/${(await customerOf(here, name)).id}/meetings`
    const { id } = (await here.owner.post(path)).body.data
    return { id, path, at: `${booking}/${id}` }
  }
  return { ...here, here, lotus: await offer('Lotus'), palm: await offer('Palm') }
}

test('a link tells a visitor of its member and his times, and of nothing else', async () => {
  const { here, owner, visitor, member, lotus } = await withLinks()
  // Posting again for the same customer answers with the link that is already there.
  expect((await owner.post(lotus.path)).body.data.link).toContain(`/schedule-meeting/view/${lotus.id}?__tenant=`)
  const { body } = await visitor.get(lotus.at)
  expect(body).toMatchObject({ meeting: { member: { name: 'Mona Adel' } }, memberAvailabilities: [{ start: at(9) }] })
  // Neither the company's name, nor any key that mentions a customer, nor a mail address may
  // appear.
  expect(JSON.stringify(body)).not.toMatch(/Lotus|customer|@/)

  // Numbers that can be guessed, such as a member's id, must not replace the secret. The colleague
  // has the app, but Lotus is the owner's customer.
  const byCounting = { member_id: owner.id, starts_at: at(9), ends_at: at(11) }
  const colleague = await member({ apps: ['appointments'] })
  expect(
    statusesOf([
      await visitor.get(`${booking}/1`),
      await visitor.get(`${booking}/date-meetings?${new URLSearchParams(byCounting as any)}`),
      await visitor.post(`${booking}/check-meeting-date`, byCounting),
      await colleague.post(lotus.path),
    ]),
  ).toEqual([404, 404, 404, 404])

  // Calls the function directly, which shows that it checks the company's apps itself.
  const withoutApp = { database: here.database, tenant: { ...here.tenant, apps: ['crm'] } }
  await expect(asOwner(withoutApp, context => bookMeeting(context, lotus.id, request))).rejects.toMatchObject({
    status: 404,
  })
})

test('of two who book one time at once, one gets it; a link is used once', async () => {
  const { here, owner, visitor, lotus, palm } = await withLinks()
  // Both links lead to the same member, so the two requests compete for his nine o'clock.
  const answers = await Promise.all([lotus, palm].map(link => visitor.post(link.at, { ...request, notes: 'Prices' })))
  expect(statusesOf(answers).sort()).toEqual([200, 409])
  // Either request may win, so the answers decide which link is which.
  const [won, lost] = answers[0].status === 200 ? [lotus, palm] : [palm, lotus]

  // The losing link is still unused and now sees nine o'clock as taken.
  const taken = await visitor.get(`${booking}/date-meetings?meeting_id=${lost.id}&starts_at=${at(0)}&ends_at=${at(24)}`)
  expect(taken.body).toEqual([at(9)])
  // Asks for another time than the one just taken, so that the used link is the reason for the
  // refusal.
  expect((await visitor.post(won.at, { ...request, starts_at: at(10) })).status).toBe(409)
  expect((await owner.get(won.path)).body.data).toMatchObject([{ ...request, notes: 'Prices' }])

  // Invitations are sent before the member's mail, which gives this order by id. An empty rest
  // proves that the losing request sent nothing.
  const [invitation, news, ...more] = await asOwner(here, ({ db }) => db.select().from(outbox).orderBy(outbox.id))
  expect([invitation.to, news.to, more]).toEqual(['hany@lotus.example', owner.email, []])
  expect(invitation.body).not.toMatch(/Hany|Prices/)
  // An escaped tag ends in a semicolon, so a ">" right before the name would mean that the markup
  // got through.
  expect(news.body).toMatch(/[^>]Hany.*Prices/)
  const [notice, ...others] = await asOwner(here, ({ db }) => db.select().from(notifications))
  expect([JSON.parse(notice.action!).route, others]).toEqual(['crm_customer_calls', []])
})

test('only offered times ahead are booked, for up to ten sound addresses, and not tried without end', async () => {
  const { visitor, lotus } = await withLinks()
  const isTaken = async (starts_at: string) =>
    (await visitor.post(`${booking}/check-meeting-date`, { meeting_id: lotus.id, starts_at })).body
  expect(await isTaken(at(10.5))).toBe(false)
  // In turn: the end of the range, a time between two slots, another weekday, a day in the past,
  // and the right weekday 14 weeks ahead, which is beyond the limit and gets 422.
  for (const [starts_at, status] of [
    [at(11), 409],
    [at(9.25), 409],
    [at(9, 1), 409],
    [at(9, -7), 409],
    [at(9, 98), 422],
  ] as const)
    expect([await isTaken(starts_at), (await visitor.post(lotus.at, { ...request, starts_at })).status]).toEqual([
      true,
      status,
    ])

  const eleven = Array.from({ length: 11 }, (_, index) => `guest${index}@lotus.example`)
  // No address, one too many, one without a domain, two in one entry, and an entry that is no
  // text.
  for (const emails of [[], eleven, ['hany'], ['boss,hany@lotus.example'], [{}]])
    expect(Object.keys((await visitor.post(lotus.at, { ...request, emails })).body.errors)).toEqual(['emails'])
  // Ten refused bookings came before, five in each loop, so even a sound request has to wait.
  expect((await visitor.post(lotus.at, request)).status).toBe(429)
})
