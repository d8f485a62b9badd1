/*
 * Checks the usage part of the dashboard by uploading and viewing a file in one company while a
 * second one stays idle.
 */
import { sumOf } from '@contract/values'
import { expect, test } from 'vitest'
import { storeTraffic } from '../../core/traffic'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'

test("storage and bandwidth are the company's own bytes, counted once", async () => {
  const [here, other] = [await company(), await company()]
  const usage = async ({ owner }: typeof here) => {
    const { body } = await owner.get('modules/crm/reports/dashboard')
    return { ...body, traffic: sumOf<any>(body.yearlyBandwidthUsage, 'total_bandwidth_usage') }
  }
  const file = new FormData()
  file.set('file', new File(['x'.repeat(1024 * 1024)], 'long.txt'))
  const { slug } = (await here.owner.post('modules/common/fm/entries', file)).body.data
  const before = await usage(here)
  expect(before.usedStorage).toBe(1024 * 1024)
  expect(before.storage).toBeGreaterThan(before.usedStorage)

  await here.owner.get(`modules/common/fm/view/${slug}`)
  await inRequest(here, storeTraffic)
  // The repeated run must add nothing. One view of 1,048,576 bytes is 1024 units, and a double
  // count would give about 2048.
  await inRequest(here, storeTraffic)
  // Precision -1 accepts a difference below 5 units, which leaves room for small amounts besides
  // the file.
  expect((await usage(here)).traffic - before.traffic).toBeCloseTo(1024, -1)
  expect(await usage(other)).toMatchObject({ usedStorage: 0, traffic: expect.closeTo(0, -1) })
})
