/*
 * Kills a server and starts a second one on the same data folder, which must still hold all five
 * areas.
 */
import { expect, test } from 'vitest'
import { prepare, ownSuite } from './browser'

test('a server that is killed has kept every write that it answered', async () => {
  const first = await ownSuite()
  const areas = 'modules/common/resources/areas'
  const names = Array.from({ length: 5 }, (_, index) => `Street ${index}`)
  for (const name of names) await prepare(areas, { name, country_code: 'EG' }, first)
  // The process cannot catch SIGKILL, so it gets no chance to write anything on its way out.
  await first.stop('SIGKILL')

  const second = await ownSuite(first.DATA_DIR)
  const { data } = await prepare(`${areas}?search=Street&per_page=50`, undefined, second)
  expect(data.map((area: { name: { en: string } }) => area.name.en).sort()).toEqual([...names].sort())
})
