/*
 * Tests the weekly times of members and the booking of appointments, each test in a company of its
 * own. Lists and checks go through requests, while bookings call bookAppointment directly inside a
 * request context.
 */
import { slotMinutes } from '@contract/appointments'
import { expect, test } from 'vitest'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { bookAppointment } from './appointments'

const at = (path: string) => `modules/team/members/${path}`
const availabilities = at('settings/appointment-availabilities')

test("a member's weekly times are replaced as a whole, and by a valid list only", async () => {
  const { owner, member } = await company()
  const worker = await member()
  const monday = { id: 'x1', week_day: 1, start: '2026-03-02T07:00:00.000Z', end: '2026-03-02T10:00:00.000Z' }
  expect((await worker.post(availabilities, { availabilities: [monday, { ...monday, week_day: 2 }] })).status).toBe(200)
  const stored = async () => (await owner.get(`${availabilities}?member_id=${worker.id}`)).body.data
  expect(await stored()).toMatchObject([{ week_day: 1, start: monday.start }, { week_day: 2 }])

  // No list at all, a missing end, and a day outside 0 to 6. The rows are checked before the old
  // ones are deleted, so the two stored times must survive.
  const refused = [{}, { availabilities: [{ ...monday, end: null }] }, { availabilities: [{ ...monday, week_day: 7 }] }]
  for (const body of refused) expect((await worker.post(availabilities, body)).status).toBe(422)
  expect(await stored()).toHaveLength(2)

  // Posting replaces the list of the caller himself, so the owner's empty list leaves the worker's
  // times alone.
  await owner.post(availabilities, { availabilities: [] })
  expect(await stored()).toHaveLength(2)
  await worker.post(availabilities, { availabilities: [] })
  expect(await stored()).toEqual([])
})

test('a time is free when nothing overlaps it and it lies ahead; it is booked once', async () => {
  const here = await company()
  const worker = await here.member()
  const hour = 3600_000
  // A full hour between 24 and 25 hours ahead: at 10:20 it is 11:00 tomorrow. Small shifts thus
  // stay in the future, while 48 hours earlier is surely past.
  const noon = Math.ceil(Date.now() / hour) * hour + 24 * hour
  const later = (minutes: number) => new Date(noon + minutes * 60_000)
  const book = (minutes: number, member = worker.id) =>
    inRequest(here, context => bookAppointment(context, member, later(minutes)))
  const allDay = { start: '2026-01-05T00:00Z', end: '2026-01-05T23:59Z', time_zone: 'UTC' }
  // Nothing is booked yet, but the worker has offered no times, which is refused as well.
  await expect(book(0)).rejects.toMatchObject({ status: 409 })
  for (const member of [worker, here.owner])
    await member.post(availabilities, { availabilities: [{ ...allDay, week_day: later(0).getUTCDay() }] })
  await book(0)

  // Periods that only touch do not clash. With slots of 30 minutes, a start 29 minutes later
  // overlaps and one 30 minutes later is free. The last case clashes because it is past.
  const cases: [minutes: number, clash: boolean][] = [
    [0, true],
    [slotMinutes - 1, true],
    [1 - slotMinutes, true],
    [slotMinutes, false],
    [-slotMinutes, false],
    [-48 * 60, true],
  ]
  for (const [minutes, clash] of cases) {
    const asked = { member_id: worker.id, starts_at: later(minutes).toISOString() }
    const { body } = await here.owner.post(at('appointments/check-date'), asked)
    // The minutes are compared too, so that a failure shows which case it was.
    expect([minutes, body]).toEqual([minutes, clash ? expect.objectContaining({ ends_at: expect.any(String) }) : null])
  }

  await expect(book(15)).rejects.toMatchObject({ status: 409 })
  // The same time is still free for another member, since clashes count per member.
  await book(0, here.owner.id)
  const day = `starts_at=${later(-60).toISOString()}&ends_at=${later(60).toISOString()}`
  const { data } = (await here.owner.get(`${at('appointments')}?member_id=${worker.id}&${day}`)).body
  expect(data).toMatchObject([{ starts_at: later(0).toISOString(), ends_at: later(slotMinutes).toISOString() }])
})
