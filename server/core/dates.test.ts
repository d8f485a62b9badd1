/*
 * Checks that a calendar day means the same moments in JavaScript and in SQL, and that the words a
 * caller sends are read by his own clock. The first test compares both sides for several zones and
 * for days around Cairo's clock changes. The second posts a paper under different time zone
 * headers and looks at the day that was stored. The last needs no company: it feeds written dates
 * straight to the parsing functions.
 */
import { momentOn, offsetOfZone, onClock } from '@contract/time-zones'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { rowsOf } from './database'
import { asBorder, asDay, asMoment, endOfDay, localTime } from './dates'
import { inRequest } from '../testing/request'
import { company } from '../testing/suite'

const zones = ['Africa/Cairo', 'UTC', 'America/Los_Angeles', 'Pacific/Auckland', '-03:30']

/** Summer time begins on 24 April 2026 in Cairo and ends on 30 October, both at midnight. */
const days = ['2025-07-01', '2026-01-01', '2026-04-23', '2026-04-24', '2026-10-29', '2026-10-30', '2026-12-29']

test('a day begins, lasts and ends by the clock of its zone, in the database as here', async () => {
  const here = await company()
  for (const timeZone of zones)
    for (const day of days) {
      // The last moment is one millisecond before the next day: 2025-07-01 in Cairo runs from
      // 2025-06-30T21:00Z to 2025-07-01T20:59:59.999Z.
      const [begin, end] = [false, true].map(end => asBorder(day, { timeZone }, end)!)
      const said = `${day} in ${timeZone}`
      expect([asDay(begin.toISOString(), { timeZone }), asDay(end.toISOString(), { timeZone })], said).toEqual([
        day,
        day,
      ])
      // These are in ascending order, as the query sorts by `at` and its rows are compared by
      // position.
      const times = [begin, momentOn(day, 90, timeZone), momentOn(day, 1410, timeZone), end]
      const found = await inRequest(here, context =>
        rowsOf(
          context.db,
          sql`select to_char(${localTime({ timeZone }, sql`at`)}, 'YYYY-MM-DD HH24:MI') as shown,
            ${endOfDay({ timeZone }, sql`${day}::date`)} = ${new Date(end.getTime() + 1).toISOString()}::timestamptz as ends
            from unnest(${sql.param(times.map(time => time.toISOString()))}::timestamptz[]) at order by at`,
        ),
      )
      expect(found, said).toEqual(
        times.map(time => {
          const { day, minutes } = onClock(time, timeZone)
          // The minutes are added to midnight UTC just to print the clock's reading: 90 minutes
          // become "01:30".
          const shown = new Date(Date.parse(day) + minutes * 60_000).toISOString().slice(0, 16).replace('T', ' ')
          return { shown, ends: true }
        }),
      )
    }
})

/**
 * Minutes behind UTC, so Cairo's are negative. In winter -120 alone would give 30 June; the
 * expected 1 July shows that the company's zone is used instead.
 */
const cairoToday = String(offsetOfZone('Africa/Cairo'))

// In Cairo, where the company is, 1 July has already begun at that moment, but only because of summer time.
test.each([
  ['a name', { 'client-timezone': 'Africa/Cairo' }, '2026-07-01'],
  ['a name that is none', { 'client-timezone': 'Nile/Delta', 'client-timezone-offest': '0' }, '2026-06-30'],
  ['minutes that the company has today', { 'client-timezone-offest': cairoToday }, '2026-07-01'],
  ['other minutes', { 'client-timezone-offest': '300' }, '2026-06-30'],
  ['nothing', { 'client-timezone-offest': '' }, '2026-07-01'],
])('a caller tells %s of his clock', async (_, headers, day) => {
  const { owner } = await company()
  const paper = { member_id: owner.id, client: 'Alfa', total: 5, issued_on: '2026-06-30T21:30:00.000Z' }
  expect((await owner.post('modules/invoices/papers', paper, headers)).body.data.issued_on).toBe(day)
})

/**
 * This is 01:30 on 1 July in Cairo, which is three hours ahead in summer.
 */
const june = new Date('2026-06-30T22:30:00.000Z').toISOString()

test.each([
  ['2026-07-01', false, '2026-07-01', '2026-06-30T21:00'],
  ['2026/12/29', false, '2026-12-29', '2026-12-28T22:00'],
  ['2026-07-01T01:30', false, '2026-07-01', june],
  ['2026/07/01 01:30 AM', false, '2026-07-01', june],
  ['2026-07-01T01:30:00.000+03:00', false, '2026-07-01', june],
  [june, false, '2026-07-01', june],
  ['Wed Jul 01 2026 01:30:00 GMT+0300 (Eastern European Summer Time)', false, '2026-07-01', june],
  ['05/03/2026', false, '2026-05-03', '2026-05-02T21:00'],
  ['05/03/2026', true, '2026-03-05', '2026-03-04T22:00'],
  ['5.3.1990', true, '1990-03-05', '1990-03-04T22:00'],
  ['5-3-90', true, '1990-03-05', '1990-03-04T22:00'],
  ['٥/٣/١٩٩٠', true, '1990-03-05', '1990-03-04T22:00'],
  ['2026/12/29', true, '2026-12-29', '2026-12-28T22:00'],
  ['05/13/2026', true, undefined, undefined],
  ['soon', true, undefined, undefined],
])('in Cairo %j, read as %s for days first, is %s', (text, daysFirst, day, moment) => {
  // Both moments are cut to the minute, as `june` has seconds and the other rows have none.
  const caller = { timeZone: 'Africa/Cairo', daysFirst: daysFirst || undefined }
  expect([asDay(text, caller), asMoment(text, caller)?.toISOString().slice(0, 16)]).toEqual([day, moment?.slice(0, 16)])
})
