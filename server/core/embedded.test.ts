import { afterAll, expect, inject, test } from 'vitest'
import { copyData } from '../testing/data'
import { openEmbedded } from './embedded'

const database = await openEmbedded(copyData(inject('preparedData')))
await database.query('create table notes (note text)')
afterAll(() => database.close())

test('every commit waits for the disk', async () => {
  const before = await database.syncs()
  for (let note = 0; note < 20; note++)
    await database.transaction(({ query }) => query('insert into notes values ($1)', [String(note)]))
  expect((await database.syncs()) - before).toBeGreaterThanOrEqual(20)
  await database.query('checkpoint')
  expect((await database.syncs()) - before).toBeGreaterThan(22)
})

test('the server goes on during a slow query', async () => {
  let beats = 0
  const heart = setInterval(() => beats++, 5)
  await database.query('select count(*) from generate_series(1, 2000000)')
  clearInterval(heart)
  expect(beats).toBeGreaterThan(5)
})

test('a query that comes after the end of its transaction is refused', async () => {
  const ended = await database.transaction(async client => client)
  await expect(ended.query('select 1')).rejects.toThrow('has ended')
})
