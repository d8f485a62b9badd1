/*
 * Runs needs, routines and background tasks against a company in a database, with tags as the
 * record of what happened. The work writes its tags through the `db` of its context, so a tag that
 * is missing afterwards shows that the work did not run or was rolled back. Tests that expect
 * failures silence or capture the error log.
 */
import { inspect } from 'node:util'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tags } from '../modules/common/tables'
import { company } from '../testing/suite'
import { asOwner } from './callers'
import type { Company, Context } from './context'
import { meetNeeds } from './needs'
import { resumeQueues } from './queue'
import { forbidden } from './refusal'
import { runRoutines } from './routines'
import { backgroundTask, backgroundTasks } from './tasks'

const note = ({ db }: Context, name: string) => db.insert(tags).values({ name })
const notes = (here: Company) =>
  asOwner(here, async ({ db }) => (await db.select().from(tags).orderBy(tags.id)).map(({ name }) => name))
const quietly = () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => errors.mockRestore())
}

test('a need is met once, also when it comes later than the company, and not at all if another fails', async () => {
  const here = await company()
  const first = (context: Context) => note(context, context.member!.is_owner ? 'first' : 'nobody')
  const second = (context: Context) => note(context, 'second')
  await meetNeeds(here, { first })
  // The failing third need must take `second` with it: only the tag from the earlier call remains,
  // and `second` can still be met below.
  await expect(meetNeeds(here, { first, second, third: () => Promise.reject(new Error('no')) })).rejects.toThrow()
  expect(await notes(here)).toEqual(['first'])
  const told: string[] = []
  const meet = () => meetNeeds(here, { first, second }, line => told.push(line))
  await Promise.all([meet(), meet()])
  expect(await notes(here)).toEqual(['first', 'second'])
  expect(told).toEqual([`Bringing the data of "${here.tenant.subdomain}" in line: second`])
})

test('a routine runs when it is due, once among several servers, and again after a failure or a clock that was wrong', async () => {
  quietly()
  const here = await company()
  await here.owner.post('modules/settings', { group: 'general', key: 'app_timezone', value: 'Asia/Kolkata' })
  // Counts attempts in memory, so a rollback does not reset it. Round 1 writes its tag and then
  // throws, which is why the tags start at round 2.
  let round = 0
  const run = async (context: Context) => {
    // Routines run for each company, and without this check the others would raise the count too.
    if (context.tenant.id !== here.tenant.id) return
    await note(context, `round ${++round}`)
    expect(context.timeZone).toBe('Asia/Calcutta')
    if (round === 1) throw new Error('broken')
  }
  const look = () => runRoutines(here.database, { hourly: { everyMinutes: 60, run } })
  await look()
  // Two servers look at the same moment, but only one may run the routine; the look after them
  // finds nothing due.
  await Promise.all([look(), look()])
  await look()
  expect(await notes(here)).toEqual(['round 2'])
  vi.setSystemTime(Date.now() + 5 * 3_600_000)
  onTestFinished(() => void vi.useRealTimers())
  await look()
  expect(await notes(here)).toEqual(['round 2', 'round 3'])
  // The clock goes back five hours, so the last run now lies in the future. The routine must still
  // run, once, instead of waiting for that time to come.
  vi.useRealTimers()
  await look()
  await look()
  expect(await notes(here)).toEqual(['round 2', 'round 3', 'round 4'])
})

test('the log tells which table has refused a row and why, but not the row', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const here = await company()
  const rows = [
    { id: 1, name: 'Amal' },
    { id: 1, name: 'Amal' },
  ]
  const run = async ({ db, tenant }: Context) => {
    if (tenant.id === here.tenant.id) await db.insert(tags).values(rows)
  }
  await runRoutines(here.database, { refused: { everyMinutes: 60, run } })
  const told = log.mock.calls.map(call => inspect(call)).join()
  expect(told).toMatch(/The database refused a query of tags: duplicate key value violates unique constraint "\w+"/)
  expect(told).toContain('background.test.ts')
  expect(told).not.toContain('Amal')
})

test('each server stores what it keeps in mind', async () => {
  const here = await company()
  let times = 0
  const run = async (context: Context) => context.tenant.id === here.tenant.id && note(context, `time ${++times}`)
  const look = () => runRoutines(here.database, { store: { everyMinutes: 60, onEachServer: true, run } })
  await Promise.all([look(), look()])
  // Both looks run the routine, and which tag is stored first is not fixed, hence the sorting.
  expect((await notes(here)).sort()).toEqual(['time 1', 'time 2'])
})

test('a task goes on at the step that failed, in the name of who began it, and ends with a refusal', async () => {
  quietly()
  const here = await company()
  let broken = true
  const count = backgroundTask<{ at: number }>('count', {
    // Each step returns the state for the next, or nothing at the end. From 1, the task stops at 2
    // while `broken` is set, then goes through 2 and 3. From 4, the refusal undoes the step's own
    // tag and leaves only that of `givenUp`.
    async step(context, { at }) {
      await note(context, `${at} ${context.user!.first_name} ${context.locale}`)
      if (at === 2 && broken) throw new Error('broken')
      if (at > 3) throw forbidden()
      return at < 3 ? { at: at + 1 } : undefined
    },
    givenUp: (context, { at }) => note(context, `given up at ${at}`),
  })
  const waiting = () => asOwner(here, ({ db }) => db.select().from(backgroundTasks))
  await asOwner(here, context => count({ ...context, locale: 'ar' }, { at: 1 }))
  await expect.poll(waiting).toMatchObject([{ error: 'broken', state: { at: 2 } }])

  broken = false
  // Makes the retry due now, so that the test need not wait for it.
  await asOwner(here, ({ db }) => db.update(backgroundTasks).set({ due_at: new Date() }))
  await resumeQueues(here.database, 0)
  await expect.poll(waiting).toEqual([])
  await asOwner(here, context => count(context, { at: 4 }))
  await expect.poll(() => notes(here)).toEqual(['1 Mona ar', '2 Mona ar', '3 Mona ar', 'given up at 4'])
})
