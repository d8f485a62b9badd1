import { expect, inject, test } from 'vitest'
import { temporaryFolder } from '../server/testing/data'
import { prepare } from './browser'
import { startSuite } from './start'

test('a server that is killed has kept every write that it answered', async () => {
  const settings = { DATA_DIR: temporaryFolder(), OWNER_PASSWORD: inject('ownerPassword') }
  const first = await startSuite(settings)
  const areas = 'modules/common/resources/areas'
  const names = Array.from({ length: 5 }, (_, index) => `Street ${index}`)
  for (const name of names) await prepare(areas, { name, country_code: 'EG' }, first)
  await first.stop('SIGKILL')

  const second = await startSuite(settings)
  const { data } = await prepare(`${areas}?search=Street&per_page=50`, undefined, second)
  expect(data.map((area: { name: { en: string } }) => area.name.en).sort()).toEqual([...names].sort())
  await second.stop()
})
