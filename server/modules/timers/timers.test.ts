/*
 * Tests the timer endpoints with requests by the members of a company, and looks at the stored
 * rows and the `timed` fields through `inRequest`. The first test follows one record from two
 * simultaneous starts over a stop to its log. The others cover one member with several records, a
 * member who is deactivated, and targets that are refused.
 */
import { modelClass } from '@contract/models'
import { eq, isNull } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { record } from '../../core/record'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { members } from '../team/tables'
import { timed } from './record'
import { timers } from './tables'

const path = 'modules/common/resources/timers'
/**
 * Members serve as the timed records here, as a company has them without any further setup.
 */
const type = modelClass.member

test('a record has one running timer, whoever starts it, and every interval is logged with its places', async () => {
  const here = await company()
  const { owner } = here
  const mona = await here.member()
  const target = { target_id: owner.id, target_type: type }
  const timedRecord = () => inRequest(here, context => record(members, timed(type)).find(context, owner.id))

  // Both requests run at the same time. The one that comes second waits for the held record, finds
  // the timer of the first and starts none, so both answers carry the same timer.
  const started = await Promise.all([
    mona.post(`${path}/start`, { ...target, started_location: '30.05,31.21 ' }),
    owner.post(`${path}/start`, { ...target, started_location: '1,1' }),
  ])
  const [{ timer }, other] = started.map(({ body }) => body.data)
  expect(other.timer.id).toBe(timer.id)
  expect((await timedRecord())!).toMatchObject({ active_timer: { id: timer.id }, timers_sum_duration: 0 })

  // The start is moved back by 26 hours, so that the stop has to count beyond a full day: 26 *
  // 3600 = 93,600 seconds. The few milliseconds until the stop vanish, because seconds are rounded
  // down.
  const started_at = new Date(Date.now() - 26 * 3600_000)
  await inRequest(here, ({ db }) => db.update(timers).set({ started_at }).where(eq(timers.id, timer.id)))
  const { body } = await owner.post(`${path}/stop`, { ...target, stopped_location: '30.06,31.22' })
  const seconds = 26 * 3600
  expect(body.data).toEqual({ timer: null, timer_duration: seconds, timers_sum_duration: seconds })
  await owner.post(`${path}/start`, { ...target, started_location: '30.07,31.23' })
  // The new timer runs, but adds nothing to the sum until it is stopped.
  expect((await timedRecord())!).toMatchObject({ active_timer: {}, timers_sum_duration: seconds })

  const query = new URLSearchParams({ target_id: String(owner.id), target_type: type })
  // The log begins with the latest start, so the timer that still runs comes before the stopped
  // one.
  const logs = (await mona.get(`${path}?${query}`)).body.data
  expect(logs).toMatchObject([
    { operator: { id: owner.id }, started_location: '30.07,31.23', stopped_at: null },
    { operator: { name: 'Mona Adel' }, duration: seconds, stopped_location: '30.06,31.22' },
  ])
  expect(['30.05,31.21', '1,1']).toContain(logs[1].started_location)
})

test('nobody works on two records at once: starting the second ends the first', async () => {
  const here = await company()
  const [{ owner }, mona] = [here, await here.member()]
  const start = (by: typeof owner, target_id: number) => by.post(`${path}/start`, { target_id, target_type: type })
  await start(owner, owner.id)
  await start(mona, mona.id)
  // The owner's timer on himself ends here, since both targets are of the same kind. Mona's goes
  // on, as it belongs to another member.
  await start(owner, (await here.member()).id)
  const running = await inRequest(here, ({ db }) => db.select().from(timers).where(isNull(timers.stopped_at)))
  expect(running.map(({ member_id }) => member_id)).toEqual([mona.id, owner.id])

  // The timers module listens to changes of members, so this update alone has to end Mona's timer.
  expect((await owner.put(`modules/team/members/${mona.id}`, { activated: false })).status).toBe(200)
  const [ended] = await inRequest(here, ({ db }) => db.select().from(timers).where(eq(timers.member_id, mona.id)))
  expect(ended.stopped_at).not.toBeNull()
})

test('only records that exist are timed, and a log is that of one record', async () => {
  const { owner } = await company()
  const started = async (target_id: number, target_type: string) =>
    (await owner.post(`${path}/start`, { target_id, target_type })).status
  // The type must be the one from the contract; the name of the table is not accepted in its
  // place.
  expect(await started(owner.id, 'members')).toBe(404)
  expect(await started(999_999, type)).toBe(404)
  // Without a target in the query the list is refused, instead of showing the timers of all
  // records.
  expect((await owner.get(path)).status).toBe(422)
})
