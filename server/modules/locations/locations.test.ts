/*
 * Sends positions and reads them back through the real endpoints, to hold the rule that a member
 * writes his own position and reading is for those who lead him.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'

const path = 'modules/crm/member-location-records'

test('members leave where they are, and only their leaders read where they were', async () => {
  const { owner, member } = await company()
  const [mona, karim] = [await member(), await member({ apps: ['crm'] })]
  const coords = { lat: 30.05, lon: 31.21 }
  // The body names karim, yet the record must land under mona, because the endpoint takes the
  // member from the session.
  await mona.post(path, { coords, member_id: karim.id })
  expect((await mona.post(path, { coords: { lat: 'north' } })).status).toBe(422)

  const read = async (person: typeof mona, id: number, dates: Date[] = []) => {
    const query = new URLSearchParams({ records_access_type: 'specific_member', member_id: String(id) })
    dates.forEach(date => query.append('date_range[]', date.toISOString()))
    return (await person.get(`${path}?${query}`)).body.data
  }
  const hour = (offset: number) => new Date(Date.now() + offset * 3600_000)
  expect(await read(owner, mona.id, [hour(-1), hour(1)])).toMatchObject([{ member_id: mona.id, coords }])
  // This window closes an hour before the position was sent.
  expect(await read(owner, mona.id, [hour(-2), hour(-1)])).toEqual([])
  expect(await read(owner, karim.id)).toEqual([])
  expect(await read(karim, mona.id)).toEqual([])
})
