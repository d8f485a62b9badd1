/*
 * Puts table descriptions through the migration and checks what the database then holds and
 * accepts. `trial` opens a schema inside one transaction and hands two tools to the test: `become`
 * migrates both tables to a version, and `run` sends plain statements. The rollback at the end
 * removes the schema again, so the trials leave nothing to each other. The last two tests take
 * databases of their own, because roles belong to a whole server and waiting for a lock needs a
 * second connection.
 */
import { PGlite } from '@electric-sql/pglite'
import { sql, TransactionRollbackError } from 'drizzle-orm'
import { integer, text, type PgColumnBuilderBase, type PgTable } from 'drizzle-orm/pg-core'
import { drizzle } from 'drizzle-orm/pglite'
import { expect, inject, test } from 'vitest'
import { newDatabase } from '../testing/postgres'
import { suite } from '../testing/suite'
import { day, flag, localText, money, olderRows, ref, table, tables } from './columns'
import { openDatabase, type Db } from './database'
import { migrate, updateTables } from './migration'
import { columnOfConstraint, role, schema } from './schema'
import { explained } from './start'

type Version = (owners: PgTable) => [Record<string, PgColumnBuilderBase>, Parameters<typeof table>[2]?]

/** Takes a table `things`, in a schema of its own, through one version after another. */
const trial = async (work: (tools: ReturnType<typeof toolsOn>) => Promise<unknown>) => {
  const { database } = await suite()
  const undone = database.system(async db => {
    await db.execute(sql`create schema trial`)
    // `true` limits both settings to this transaction, so they end with it. The search path lets
    // the statements say `things` without naming the schema.
    await db.execute(sql`select set_config('search_path', 'trial', true), set_config('app.tenant', '1', true)`)
    await work(toolsOn(db))
    throw new TransactionRollbackError()
  })
  // `undone` rejects in every case. A failed expectation in `work` arrives here as another error
  // than the rollback, and so fails the test instead of being swallowed.
  await undone.catch(error => expect(error).toBeInstanceOf(TransactionRollbackError))
}

const toolsOn = (db: Db) => ({
  async become(version: Version, ofOwners: Record<string, PgColumnBuilderBase> = {}) {
    const owners = table('owners', ofOwners)
    const described = [owners, table('things', ...version(owners))]
    const { shapes } = schema(described)
    described.forEach(one => tables.delete(one))
    // Within the transaction of `trial` this is a savepoint. If a migration fails, only its own
    // steps are undone; without it Postgres would refuse every later statement until the whole
    // trial is rolled back.
    await db.transaction(step => migrate(step as unknown as Db, shapes))
  },
  run: async (statement: string) => ((await db.transaction(step => step.execute(sql.raw(statement)))) as any).rows,
})

test('rows of an older version keep their values, and new rows follow the new rules', () =>
  trial(async ({ become, run }) => {
    await become(owners => [
      {
        name: text(),
        code: text().notNull(),
        price: integer().notNull().default(1),
        gone: text().notNull(),
        state: text().default('open'),
        owner_id: ref(() => owners),
        former_id: ref(() => owners),
      },
      { unique: [['code']] },
    ])
    await run('insert into owners (id) values (1)')
    await run(`insert into things (name, code, price, gone, owner_id, former_id) values ('Desk', 'A', 7, 'kept', 1, 1)`)
    const newer: Version = owners => [
      {
        name: localText(),
        code: text(),
        price: money().notNull().default(2.5),
        state: text(),
        owner_id: ref(() => owners, 'set null'),
        note: text().notNull(),
        active: flag(true),
        twice: olderRows(money().notNull(), sql`price * (select 2 * count(*) from owners)`),
      },
      { unique: [['code', 'note']] },
    ]
    await become(newer)
    await become(newer)

    await run(`insert into things (code, note, price, twice) values ('A', 'x', 1.5, 3), (null, 'y', default, 5)`)
    // Works only if the reference of `former_id`, which the newer version no longer describes, is
    // gone: the desk still names this owner there. `owner_id` becomes null instead.
    await run('delete from owners')
    expect(await run('select * from things order by id')).toMatchObject([
      {
        name: { ar: 'Desk', en: 'Desk' },
        code: 'A',
        gone: 'kept',
        state: 'open',
        note: '',
        active: true,
        owner_id: null,
      },
      { name: null, code: 'A', gone: null, state: null },
      { code: null },
    ])
    // The desk keeps 7 and gets 7 * (2 * 1) = 14, counted while the one owner was still stored.
    // The last row asked for the default, which is 2.5 now.
    expect(await run('select price::float, twice::float from things order by id')).toEqual([
      { price: 7, twice: 14 },
      { price: 1.5, twice: 3 },
      { price: 2.5, twice: 5 },
    ])
    // This pair of code and note is stored already. The next insert fails because `olderRows` is
    // no default: new rows must bring `twice` themselves.
    await expect(run(`insert into things (code, note, twice) values ('A', 'x', 0)`)).rejects.toThrow()
    await expect(run(`insert into things (note) values ('z')`)).rejects.toThrow()
  }))

test('older rows take values from new columns of any table', () =>
  trial(async ({ become, run }) => {
    await become(() => [{ price: integer() }])
    await run('insert into owners (id) values (1)')
    await run('insert into things (price) values (2)')
    // `worth` in `owners` reads `factor`, which is just as new in `things`: 2 * 3 = 6. So `factor`
    // has to be there and filled before `worth` is computed.
    await become(() => [{ price: integer(), factor: integer().notNull().default(3) }], {
      worth: olderRows(integer().notNull(), sql`(select sum(price * factor) from things)`),
    })
    expect(await run('select worth from owners')).toEqual([{ worth: 6 }])
  }))

const older = () => ({ price: money(), code: text(), owner_id: integer() })

// The two rows below cannot follow these changes: 1.5 is no integer, '007' would come back as 7
// and is no day, one `owner_id` is null, and there is no owner 9.
test.each<[string, Version]>([
  ['values of things.price would be lost', () => [{ ...older(), price: integer() }]],
  ['values of things.code would be lost', () => [{ ...older(), code: integer() }]],
  ['values of things.code would be lost', () => [{ ...older(), code: day() }]],
  ['things.total is required now', () => [{ ...older(), total: money().notNull() }]],
  ['things.owner_id is required now', () => [{ ...older(), owner_id: integer().notNull() }]],
  ['several rows of things have the same code', () => [older(), { unique: [['code']] }]],
  ['things.owner_id names records that are not in owners', owners => [{ ...older(), owner_id: ref(() => owners) }]],
])('stops where %s', (sentence, newer) =>
  trial(async ({ become, run }) => {
    await become(() => [older()])
    await run(`insert into things (price, code, owner_id) values (1.5, '007', 9), (2, '007', null)`)
    const before = await run('select * from things')
    await expect(become(newer)).rejects.toThrow(sentence)
    expect(await run('select * from things')).toEqual(before)
  }),
)

test('keys whose names begin alike for 63 characters both hold, and tell their column', () =>
  trial(async ({ become, run }) => {
    // Takes 57 of the 63 bytes that Postgres keeps of a name. Key names made of the table, this
    // column and then `one` or `other` would be cut to the same text.
    const long = 'a_column_with_a_name_that_takes_up_nearly_all_of_the_room'
    const version = (): ReturnType<Version> => [
      { [long]: integer().default(0), one: integer(), other: integer() },
      { unique: ['one', 'other'].map(name => [long, name]) },
    ]
    await become(version)
    await run('insert into things (one, other) values (1, 1)')
    const known = table('things', ...version())
    for (const column of ['one', 'other']) {
      const { cause } = await run(`insert into things (${column}) values (1)`).catch(error => error)
      expect(columnOfConstraint(cause.table, cause.constraint)).toBe(column)
    }
    tables.delete(known)
  }))

test('a further installation on a server starts once a superuser has granted it the role of the first', async () => {
  const server = new PGlite()
  const start = async (user: string) => {
    await server.exec(`set session authorization ${user}`)
    await updateTables(drizzle(server) as any)
    // As each request begins.
    await server.exec(`begin; set local role ${role}; set local app.tenant = 1; select from users; commit`)
  }
  const asSuperuser = (statements: string) => server.exec(`set session authorization postgres; ${statements}`)
  const own = (user: string) => `create role ${user} createrole; create schema public authorization ${user}`
  try {
    await asSuperuser(`drop schema public; ${own('one')}; grant create on database postgres to one`)
    await start('one')
    // Dropping the schema removes the tables of `one`, but the role belongs to the whole server
    // and stays. `two` meets it without being a member.
    await asSuperuser(`drop schema public cascade; ${own('two')}`)
    const refusal = await start('two').catch(explained)
    expect(String(refusal)).toContain(`the role ${role}, a superuser can grant it`)
    await asSuperuser(`grant ${role} to two`)
    await start('two')
  } finally {
    await server.close()
  }
})

test.runIf(inject('databaseUrl'))('a new version waits until an older one has let go of the tables', async () => {
  const address = await newDatabase(process.env.DATABASE_URL!, inject('databaseUrl'))
  const older = await openDatabase(address)
  await older.system(db => db.execute(sql`update schema_version set version = 'older'`))
  // Not awaited, so the lock is held for six seconds while the newer version opens the database.
  // Altering `users` needs a stronger lock, which has to wait for this one.
  const atWork = older.system(db => db.execute(sql`lock table users in access share mode; select pg_sleep(6)`))
  const told: string[] = []
  await (await openDatabase(address, { tell: line => told.push(line) })).close()
  expect(told).toContain('Bringing the stored data in line with this version ...')
  await atWork
  await older.close()
})
