import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, test } from 'vitest'
import { asOwner } from '../core/callers'
import { openDatabase } from '../core/database'
import { claimFolder } from '../core/folder'
import { tenants } from '../core/tenants'
import { expectSoundBooks } from '../testing/books'
import { copyData, temporaryFolder } from '../testing/data'
import { newDatabase } from '../testing/postgres'
import { keptSample } from '../testing/sample'
import { actor } from './actor'
import { copyToServer } from './move'

test.runIf(inject('databaseUrl'))(
  'a company goes on where it stood after its data have moved to a PostgreSQL server',
  async () => {
    const folder = copyData(await keptSample())
    const address = await newDatabase(process.env.DATABASE_URL!)
    expect(await copyToServer(folder, address)).toBeGreaterThan(10_000)
    await expect(copyToServer(folder, address)).rejects.toThrow('went to PostgreSQL on')
    rmSync(join(folder, 'copied-to-postgresql'))
    await expect(copyToServer(folder, address)).rejects.toThrow('has tables already')
    ;(await claimFolder(folder))()

    const database = await openDatabase(address)
    const [tenant] = await database.system(db => db.select().from(tenants))
    const company = { database, tenant }
    await expectSoundBooks(company)
    const owner = actor(company, () => asOwner(company, async ({ user }) => user!.id))
    const before: { id: number }[] = await owner.get('modules/common/resources/areas?per_page=1000')
    const { id } = await owner.post('modules/common/resources/areas', { name: 'Dokki', country_code: 'EG' })
    expect(id).toBeGreaterThan(Math.max(...before.map(area => area.id)))
    await database.close()
  },
)

test('a folder without data is told, and nothing is touched', async () => {
  const folder = join(temporaryFolder(), 'nothing')
  await expect(copyToServer(folder, 'postgres://nobody@127.0.0.1:1/none')).rejects.toThrow('no database in the folder')
  expect(existsSync(folder)).toBe(false)
})
