/*
 * Covers the weekly times at which a member can be booked, and the pairing of a phone. The range
 * and slot tests are tables of short texts that are turned into dates and compared as text again.
 * The weekly times and the failed channel are tested in mounted components, the course of a
 * pairing in a bare effect scope with fake timers. The server is faked throughout these last two
 * groups, and its replies follow variables that a test changes as it goes on.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { installMixin } from '@/core/mixin'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { useTeamStore } from '../store'
import MemberAppointmentAvailabilitySettings from './MemberAppointmentAvailabilitySettings.vue'
import MemberWhatsappIntegration from './MemberWhatsappIntegration.vue'
import { isInvalid, type DayRange } from './ranges'
import { isTaken, slotsOn } from './slots'
import { usePairing } from './use-pairing'

const time = (text: string) => {
  const [hours, minutes] = text.split(':').map(Number)
  return { hours, minutes, seconds: 0 }
}
/**
 * Months count from 0, so this is March 2026 in local time. Both the 2nd and the 9th are Mondays,
 * which is week day 1.
 */
const moment = (text: string, day = 2) => new Date(2026, 2, day, ...(text.split(':').map(Number) as [number, number]))

// The second column holds the starts of the invalid ranges. Equal starts make both ranges invalid,
// but an overlap only the later one. In the last row 10:00 lies before 10:30, yet passes, because
// the hours are compared and 10 is not greater than 10.
test.each([
  ['09:00-11:00 14:00-15:00', ''],
  ['09:00-', '09:00'],
  ['09:00-09:00', '09:00'],
  ['22:00-00:00', '22:00'],
  ['09:00-10:00 09:00-12:00', '09:00 09:00'],
  ['09:00-11:00 10:30-12:00', '10:30'],
  ['09:00-10:30 10:00-11:00', ''],
])('of the ranges %s those from %s are invalid', (given, expected) => {
  const ranges = given.split(' ').map((range, id): DayRange => {
    const [start, end] = range.split('-')
    return { id, week_day: 1, start: time(start), end: end ? time(end) : null }
  })
  // The same times on another day. If the day were ignored, the equal start would make the first
  // range invalid in each row.
  const elsewhere = { ...ranges[0], id: 'other', week_day: 2 }
  const invalid = ranges.filter(range => isInvalid(range, [...ranges, elsewhere]))
  // The id of a range is its position in the given text, which leads back to its start.
  expect(invalid.map(({ id }) => given.split(' ')[Number(id)].slice(0, 5)).join(' ')).toBe(expected)
})

// Slots begin every half hour while the range lasts, so 10:45 as the end still admits 10:30. A
// range that ends at 00:00 ends before it begins and offers nothing. The mark stands at 10:00,
// which lies between 09:45 and 10:15.
test.each([
  ['09:00-12:00', '09:00 09:30 10:00! 10:30 11:00 11:30'],
  ['09:00-10:45', '09:00 09:30 10:00! 10:30'],
  ['14:00-15:00 09:00-09:30', '14:00 14:30 09:00'],
  ['23:30-00:00', ''],
])('the ranges %s offer %s', (given, expected) => {
  const ranges = given.split(' ').flatMap(range => {
    const [start, end] = range.split('-').map(text => moment(text).toISOString())
    // Each range is stored for Monday and Tuesday. A slot that appeared twice would show that the
    // week day had been ignored.
    return [1, 2].map(week_day => ({ week_day, start, end }))
  })
  const taken = [{ starts_at: moment('09:45', 9), ends_at: moment('10:15', 9).toISOString() }]
  // The date is given with a time of 17:20, yet the slots from 09:00 on are expected, since the
  // whole day counts.
  const slots = slotsOn(moment('17:20', 9), ranges)
  const texts = slots.map(slot => slot.toTimeString().slice(0, 5) + (isTaken(slot, taken) ? '!' : ''))
  expect(texts.join(' ')).toBe(expected)
})

describe('weekly times', () => {
  const path = 'modules/team/members/settings/appointment-availabilities'
  const open = async (reply: unknown) => {
    const server = fakeServer({ [`GET ${path}`]: reply })
    const { root } = mount(MemberAppointmentAvailabilitySettings, {}, {}, { install: installMixin })
    const settle = () => new Promise(resolve => setTimeout(resolve, 20))
    await settle()
    const click = async (selector: string, index = 0) => {
      root.querySelectorAll<HTMLElement>(selector)[index].click()
      await settle()
    }
    return { ...server, root, click }
  }

  it('sends nothing of a day that was switched off, and the others as they were read', async () => {
    const range = (week_day: number) => ({
      id: week_day,
      week_day,
      start: moment('09:00').toISOString(),
      end: moment('11:30').toISOString(),
    })
    const { click, sent } = await open({ data: [range(1), range(3)] })
    await click('[role=switch]', 1)
    await click('button.n-button--primary-type')
    const { availabilities } = sent.at(-1)!.data as { availabilities: { start: string; end: string }[] }
    expect(availabilities).toMatchObject([{ id: 3, week_day: 3 }])
    // Only the time of day is compared, because ranges are sent with today's date instead of the
    // one that was read.
    expect(
      [availabilities[0].start, availabilities[0].end].map(text => new Date(text).toTimeString().slice(0, 5)),
    ).toEqual(['09:00', '11:30'])
  })

  it('cannot be saved over what could not be loaded', async () => {
    let fails = true
    const { root, click } = await open(() => {
      if (fails) throw failure(500)
      return { data: [] }
    })
    // An empty week with a save button would let the user overwrite stored times that he never
    // saw.
    expect(root.querySelectorAll('.n-button--primary-type, [role=switch]')).toHaveLength(0)
    fails = false
    await click('button')
    expect(root.querySelectorAll('.n-button--primary-type')).toHaveLength(1)
  })
})

describe('pairing', () => {
  afterEach(() => vi.useRealTimers())

  it('offers no new channel, which would end the former one, while that could not be read', async () => {
    fakeServer({
      'GET modules/team/members/whatsapp-channel': () => {
        throw failure(500)
      },
    })
    const { root } = mount(MemberWhatsappIntegration)
    await vi.waitFor(() => expect(root.querySelector('button')!.textContent).toContain('shared.try_again'))
  })

  it('renews the code while it waits, follows the channel to its end, and stops with the page', async () => {
    vi.useFakeTimers()
    const path = 'modules/team/members/whatsapp-channel'
    let state = 'unset'
    const { requests } = fakeServer({
      [`GET ${path}`]: () => ({ data: { state } }),
      [`POST ${path}/init`]: () => ({ data: { state: (state = 'init') } }),
      [`POST ${path}/connect`]: { data: 'code' },
    })
    const count = (end: string) => requests.filter(request => request.endsWith(end)).length
    const page = effectScope()
    // The scope stands in for a component: the pairing registers its clean-up there, and stopping
    // the scope acts like leaving the page.
    const pairing = page.run(usePairing)!
    await useTeamStore().getMemberWhatsappChannel()

    pairing.start()
    pairing.start()
    await vi.advanceTimersByTimeAsync(5900)
    // The second start is ignored while the first is under way, hence one init. The new channel is
    // held back for 6 seconds, so the state is still undefined after 5.9.
    expect([pairing.state.value, pairing.starting.value, count('init')]).toEqual([undefined, true, 1])
    await vi.advanceTimersByTimeAsync(200)
    expect([pairing.state.value, pairing.code.value, pairing.remaining.value]).toEqual(['init', 'code', 30])
    await vi.advanceTimersByTimeAsync(31_000)
    // The code came at 6 seconds and was renewed at 36, which makes 2 connects. The channel was
    // read once at first and then every 5 seconds from 11 to 36, which makes 7.
    expect([count('connect'), count('channel')]).toEqual([2, 7])

    state = 'loading_screen'
    await vi.advanceTimersByTimeAsync(60_000)
    expect([pairing.state.value, count('connect')]).toEqual(['loading_screen', 2])
    state = 'connected'
    await vi.advanceTimersByTimeAsync(5000)
    const asked = requests.length
    await vi.advanceTimersByTimeAsync(60_000)
    expect([pairing.state.value, requests.length]).toEqual(['connected', asked])

    // The state change asks for one more code, the single request added below. The tick is needed
    // so that the watcher runs before the scope stops.
    useTeamStore().member_whatsapp_channel.data = { state: 'init' }
    await nextTick()
    page.stop()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(requests.length).toBe(asked + 1)
  })
})
