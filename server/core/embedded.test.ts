/*
 * Tries the embedded database on real folders: how it writes to the disk, how it fails, and what
 * its queries return. Harmless tests share one `database`, opened on a copy of the prepared data
 * and closed at the end. Tests that damage a folder, or depend on its files, take a folder of
 * their own. Where the process itself is expected to give up, the code runs in a child process,
 * whose exit status or error output is checked.
 */
import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, inject, test } from 'vitest'
import { copyData, temporaryFolder } from '../testing/data'
import { moveApart, openEmbedded } from './embedded'
import { cleanUp } from './growth'
import { explained } from './start'

const database = await openEmbedded(copyData(inject('preparedData')))
await database.query('create table notes (note text)')
afterAll(() => database.close())

test('every commit waits for the disk', async () => {
  const before = await database.syncs()
  for (let note = 0; note < 20; note++)
    await database.transaction(({ query }) => query('insert into notes values ($1)', [String(note)]))
  // Each insert is a transaction of its own, so twenty commits need at least twenty waits. Inserts
  // gathered into one transaction would prove nothing.
  expect((await database.syncs()) - before).toBeGreaterThanOrEqual(20)
  await database.query('checkpoint')
  // A checkpoint writes the data files too, so the count has to climb further than the commits
  // alone took it.
  expect((await database.syncs()) - before).toBeGreaterThan(22)
})

test('the files of the log are used again after a clean-up', async () => {
  const folder = copyData(inject('preparedData'))
  const busy = await openEmbedded(folder, { durable: false })
  const work = async (name: string) => {
    // Creating the table puts something into the log, without which `pg_switch_wal` would do
    // nothing. Each statement thus closes a log file and goes on in another.
    for (let file = 0; file < 12; file++) await busy.query(`create table ${name}_${file} as select pg_switch_wal()`)
    return readdirSync(join(folder, 'pg_wal')).length
  }
  const before = await work('morning')
  await cleanUp(busy, folder)
  // Without reuse the second round would add twelve files to the folder.
  expect(await work('evening')).toBeLessThan(before + 12)
  await busy.close()
})

test('the server goes on during a slow query', async () => {
  let beats = 0
  // The timer runs in this thread. If the query ran here as well, it would hold up the beats until
  // it had finished.
  const heart = setInterval(() => beats++, 5)
  await database.query('select count(*) from generate_series(1, 2000000)')
  clearInterval(heart)
  expect(beats).toBeGreaterThan(5)
})

test('a database that has nowhere to write its log ends the process', () => {
  // With `-e` there is no script path in `argv`, so the folder is its second entry. Taking
  // `pg_wal` away makes the next switch of log files fail.
  const program = `const { renameSync } = await import('node:fs')
    const { openEmbedded } = await import('./server/core/embedded.ts')
    const [, folder] = process.argv
    const database = await openEmbedded(folder)
    renameSync(folder + '/pg_wal', folder + '/elsewhere')
    await database.query('create table pages as select pg_switch_wal()')`
  const call = ['--import', 'tsx', '--input-type=module', '-e', program, copyData(inject('preparedData'))]
  const { status, stderr } = spawnSync(process.execPath, call, { timeout: 300_000, encoding: 'utf8' })
  expect([status, stderr]).toEqual([1, expect.stringContaining('The embedded database has broken off')])
})

test('a folder that has lost a part of its database is refused and left alone', async () => {
  const folder = copyData(inject('preparedData'))
  rmSync(join(folder, 'PG_VERSION'))
  const files = () => readdirSync(folder, { recursive: true }).sort()
  const before = files()
  expect(explained(await openEmbedded(folder).catch(error => error))).toMatchObject({
    message: expect.stringMatching(/damaged or incomplete.* put your last backup in its place/),
  })
  // The refusal has to come before the engine starts, as that would create a new database among
  // the old files.
  expect(files()).toEqual(before)
})

test('a file that another user has left is named, and the database not called damaged', () => {
  const folder = copyData(inject('preparedData'))
  // Without any permission bits the file is as unreadable to its owner as one that belongs to
  // somebody else.
  chmodSync(join(folder, 'global/pg_control'), 0)
  const program = `const { openEmbedded } = await import('./server/core/embedded.ts')
    const { giveUp } = await import('./server/core/start.ts')
    await openEmbedded(process.argv[1]).catch(giveUp)`
  const call = [process.execPath, '--import', 'tsx', '--input-type=module', '-e', program, folder]
  // Root may open every file, unless it gives up that power.
  const [command, ...given] = process.getuid?.() ? call : ['setpriv', '--bounding-set=-all', ...call]
  const { stderr } = spawnSync(command, given, { timeout: 300_000, encoding: 'utf8' })
  expect(stderr).toMatch(/may not do that .*pg_control.* Make him the owner/)
})

test('a query that comes after the end of its transaction is refused', async () => {
  // The work returns its client, which thereby outlives the commit.
  const ended = await database.transaction(async client => client)
  await expect(ended.query('select 1')).rejects.toThrow('has ended')
})

test('a query that is asked again outlives a failure, and follows a change of its table', async () => {
  await database.query('create table sums as select 6 as amount')
  // The text stays the same in all three calls. Neither the division by zero, code 22012, nor the
  // added column may spoil the later call, which must also return the new `note`.
  const divided = async (by: number) => (await database.query('select *, amount / $1 as part from sums', [by])).rows
  expect(await divided(2)).toEqual([{ amount: 6, part: 3 }])
  await expect(divided(0)).rejects.toMatchObject({ code: '22012' })
  await database.query('alter table sums add column note text')
  expect(await divided(3)).toEqual([{ amount: 6, note: null, part: 2 }])
})

test('values come back as they were given, whatever their length and script', async () => {
  // 80,000 characters, of which the Arabic letters take two bytes each in UTF-8.
  const long = 'عقد '.repeat(20_000)
  const query = 'select $1::text as long, $2::text as none, $3::int[] as list, $4::jsonb as json, $5::bool as flag'
  // Naming type 1007 in `parsers` leaves the list as the text that the database sent, because the
  // query builder converts it itself.
  const { rows } = await database.query(query, [long, null, [1, 2], { a: 'é' }, false], { parsers: { 1007: true } })
  expect(rows).toEqual([{ long, none: null, list: '{1,2}', json: { a: 'é' }, flag: false }])
  // An empty text must not turn into null, nor an empty list into nothing.
  expect((await database.query(query, ['', null, [], [], true], { rowMode: 'array' })).rows).toEqual([
    ['', null, [], [], true],
  ])
})

test('a new database is there whole or not at all, and keeps its rows when others are served', async () => {
  const folder = join(temporaryFolder(), 'database')
  const made = await openEmbedded(folder)
  await made.query("create table notes as select 'first' as note")
  // Until `moveApart` the new database lives in memory. An interruption before that leaves no
  // half-made folder behind.
  expect(existsSync(folder)).toBe(false)
  await moveApart()
  await made.query("insert into notes values ('second')")
  await made.close()

  const again = await openEmbedded(folder)
  // One row was written before the move and one after it, and both must be in the folder.
  expect((await again.query('select * from notes')).rows).toEqual([{ note: 'first' }, { note: 'second' }])
  await again.close()
})
