/*
 * Checks over HTTP, and then in the table itself, that an activity track takes its member and time
 * from the server.
 */
import { expect, test } from 'vitest'
import { company } from '../../testing/suite'
import { activityTracks } from './tables'

test('a track is stamped with the member who sent it and the time, whatever a phone adds', async () => {
  const { tenant, database, member, visitor } = await company()
  const mona = await member()
  const path = 'modules/common/activities/tracks'
  // The id 0 and the date in 2001 must not reach the row.
  const sent = { status: 'missed', member_id: 0, created_at: '2001-01-01', maf_void: 'true' }
  expect((await mona.post(`${path}?maf_void=true`, sent)).status).toBe(200)
  expect((await mona.post(path, { status: 'asleep' })).status).toBe(422)
  expect((await visitor.post(path, { status: 'missed' })).status).toBe(401)

  // One row proves that the two refused requests stored nothing.
  const [track, ...others] = await database.tenant(tenant.id, db => db.select().from(activityTracks))
  expect(others).toEqual([])
  expect(track).toMatchObject({ member_id: mona.id, status: 'missed' })
  expect(Date.now() - track.created_at.getTime()).toBeLessThan(60_000)
})
