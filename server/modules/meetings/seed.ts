/*
 * Fills a sample company with past and coming meetings, office hours for two members and one
 * booked link. Meetings are created through the staff endpoint, so its checks apply, and then get
 * their status directly. The booking comes last because it needs the office hours to find a slot.
 */
import { slotsBetween } from '@contract/appointments'
import { eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { availabilitiesOf } from '../team/appointments'
import { bookMeeting, customersPath } from './booking'
import { meetingsPath } from './customer-meetings'
import { customerMeetings } from './tables'

/**
 * Name, days ago and status; a negative number lies in the future.
 */
const meetings = [
  ['Showroom supply introduction', 300, 'accepted'],
  ['اجتماع تنسيق التوريدات', 210, 'accepted'],
  ['Joint tender briefing', 140, 'refused'],
  ['Office fit-out review', 45, 'accepted'],
  ['Spring catalog planning', -3, 'pending'],
  ['مناقشة عرض تجهيز الفروع', -6, 'accepted'],
  ['Shared delivery routes', -12, 'pending'],
] as const

/** In the morning and afternoon in Cairo, from Sunday to Thursday. */
const officeHours = [0, 1, 2, 3, 4].flatMap(week_day =>
  [
    ['09:00', '12:00'],
    ['14:00', '16:00'],
  ].map(times => {
    // Only the time of day matters here, so one date serves for every week_day.
    const [start, end] = times.map(time => `2025-01-05T${time}:00+02:00`)
    return { week_day, start, end, time_zone: 'Africa/Cairo' }
  }),
)

export const sample = async ({ db, context, as, grant, memberId, daysAgo }: Seeding) => {
  // The first customer has a login for the portal.
  const [lotus, ...others] = (await db.select().from(customers).orderBy(customers.id).limit(6)).map(({ id }) => id)
  for (const [index, [name, days, status]] of meetings.entries()) {
    // Wraps around the five others: index 4 gives places 4 and 1. Two places apart, they are never
    // the same customer, which the unique pairs of participants need.
    const [other, third] = [index, index + 2].map(place => others[place % others.length])
    // The portal's customer hosts the even ones and is a guest in the odd ones, so the login shows
    // both sides.
    const [host_id, ...participant_ids] = index % 2 ? [other, lotus] : [lotus, other, third]
    const starts_at = new Date(daysAgo(days, 9 + (index % 3)).setMinutes(0, 0, 0))
    const ends_at = new Date(starts_at.getTime() + (index % 2 ? 60 : 90) * 60_000)
    // Created five days before a past meeting, or five days ago for a coming one.
    const { id } = await as('omar', { on: daysAgo(Math.max(days, 0) + 5) }).post(meetingsPath, {
      name,
      host_id,
      participant_ids,
      starts_at,
      ends_at,
      notes: index === 4 ? 'Please bring the fabric samples.' : '',
    })
    // The meeting of 45 days ago was created 50 days ago and moved 47 days ago, so the dates stay
    // in order.
    const rescheduled_at = index === 3 ? daysAgo(days + 2) : null
    // The endpoint does not accept these two values, so they are written to the table.
    await db.update(customerMeetings).set({ status, rescheduled_at }).where(eq(customerMeetings.id, id))
  }

  // The app is granted before this member's office hours are posted.
  await grant('mona', { appointments: [] })
  for (const member of ['omar', 'mona'] as const)
    await as(member).post('modules/team/members/settings/appointment-availabilities', { availabilities: officeHours })

  const omar = as('omar', { on: daysAgo(1) })
  // Takes the first slot between 7 and 14 days from now.
  const [starts_at] = slotsBetween(await availabilitiesOf(context, await memberId('omar')), daysAgo(-7), daysAgo(-14))
  const { id: token } = await omar.post(`${customersPath}/${lotus}/meetings`)
  const request = { name: 'Hany Lotfy', phone_number: '+201001234567', emails: ['accounts@lotus.example'] }
  await omar.run(inside =>
    bookMeeting(inside, token, { ...request, starts_at: starts_at.toISOString(), notes: 'Prices for next year' }),
  )
}
