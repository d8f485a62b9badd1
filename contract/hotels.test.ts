/*
 * Pins down how a stay is priced by days or by blocks, which lengths a room accepts, and which
 * figures a package gets from its stays. The cases spread one shared room with changed fields, so
 * the shared one stays as it is.
 */
import { expect, test } from 'vitest'
import { computeRoomStayPrice, figuresOfStays, isRoomDaysRuleValid, type BookingType } from './hotels'

const rate = {
  room_type: 'double',
  starts_at: '2026-01-01',
  ends_at: '2026-01-11',
  wholesale_price: 90,
  group_price: 300,
}
/**
 * Its group price of 0 counts as not set, so a block that starts under this rate costs the room's
 * 250.
 */
const later = { ...rate, starts_at: '2026-01-12', ends_at: '2026-01-20', wholesale_price: 80, group_price: 0 }
const room = {
  base_price: 50,
  group_price: 250,
  days_rule_value: 7,
  days_rule_date: '2026-01-03',
  rates: [rate, later],
}
const withTeam = { ...room, rates: [{ ...rate, price: { amount: 100 } }, later] }

/**
 * The numbers are not padded and days are compared as strings, so both need two digits.
 */
const days = (first: number, last: number, booking_type?: BookingType) => ({
  starts_at: `2026-01-${first}`,
  ends_at: `2026-01-${last}`,
  booking_type,
})

// A night takes the price of the day after it begins: 10 to 13 is priced by 11, 12 and 13, for the
// team 100 + 80 + 80.
test.each([
  ['the days after the arrival, at the price of the team', withTeam, 'double', days(10, 13), 260],
  ['at the wholesale price for anybody else', room, 'double', days(10, 13), 250],
  ['at the base price where no rate lies', room, 'double', days(19, 22), 180],
  ['at the base price for another type', room, 'single', days(10, 13), 150],
  ['by blocks of days', room, 'double', days(10, 24, 'group'), 550],
  [
    'at the rate of the holiday within the year',
    {
      ...room,
      rates: [
        { ...rate, ends_at: '2026-12-31' },
        { ...rate, starts_at: '2026-01-11', wholesale_price: 300 },
      ],
    },
    'double',
    days(10, 12),
    390,
  ],
  ['a price of 0 is one', { ...room, rates: [{ ...rate, wholesale_price: 0 }] }, 'double', days(10, 11), 0],
  [
    'by days before the date of the rule, and by blocks from then on',
    { ...room, days_rule_date: '2026-01-12' },
    'double',
    days(10, 19, 'group'),
    170 + 250,
  ],
  ['by days without a date of the rule', { ...room, days_rule_date: null }, 'double', days(10, 13, 'group'), 250],
])('a stay costs %s', (_, given, type, stay, price) => expect(computeRoomStayPrice(given, type, stay)).toBe(price))

// Blocks count from the rule's date: 3 to 24 January is 21 days, or three blocks of 7. Without a
// group booking, the departure's day of the month must divide by 7.
test.each([
  [days(10, 24, 'group'), room, true],
  [days(10, 23, 'group'), room, false],
  [days(10, 24, 'group'), { ...room, days_rule_date: '2026-01-17' }, false],
  [days(10, 21), room, true],
  [days(10, 20), room, false],
  [days(10, 20), { ...room, days_rule_value: 0 }, true],
])('whether %o suits the blocks of days', (stay, given, suits) => expect(isRoomDaysRuleValid(given, stay)).toBe(suits))

test('a package counts its stays by type, from the first arrival to the last departure', () => {
  const stay = (room_type: string, from: number, to: number) => ({ ...days(from, to), room_type, adults_number: 2 })
  const all = [stay('double', 12, 15), stay('single', 10, 13), stay('double', 12, 14)]
  const counts = { rooms_no: 3, room_type: '2 double, 1 single', adults_no: 6, child_no: 0 }
  expect(figuresOfStays(all)).toEqual({
    ...counts,
    arrives_at: '2026-01-10',
    departures_at: '2026-01-15',
    nights_no: 5,
  })
  const former = { arrives_at: '2026-01-11T12:00:00Z', departures_at: new Date('2026-01-16T10:00:00Z') }
  // The package leaves later than its stays but arrives no earlier: 6 days and 10 hours make 6
  // nights.
  expect(figuresOfStays(all, former)).toMatchObject({ departures_at: former.departures_at, nights_no: 6 })

  // Summer time begins during this stay.
  const spring = { room_type: 'double', starts_at: '2026-04-19T22:00:00Z', ends_at: '2026-04-24T21:00:00Z' }
  // The moments are 4 days and 23 hours apart; the hour added before truncating makes it 5.
  expect(figuresOfStays([spring]).nights_no).toBe(5)
})
