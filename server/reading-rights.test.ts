/*
 * Checks that rights to see everybody's records give no power to change them. Two members have the
 * same apps and working rights, and one of them also has the reading rights. A record that only
 * this reader sees must belong to somebody else, so every endpoint below its list is tried on it.
 * Reads must then succeed, and changes must end in 403 or 404.
 */
import { appPermissionKeys, appRegistry, type PermissionKey } from '@contract/apps'
import { expect, test } from 'vitest'
import { keysToSeeAll } from './core/access'
import { createApp } from './core/app'
import { endpoints } from './modules'
import { memberOf } from './testing/company'
import { sampleCompany } from './testing/sample'

const { database, tenant } = await sampleCompany()
const join = memberOf(database, createApp(database, endpoints), tenant)

const apps = Object.values(appRegistry)
const reading = keysToSeeAll()
/**
 * All rights that a member can have for his own records. Rights of storekeepers are left out, because they also show
 * the sales of others.
 */
const working = apps
  .flatMap(appPermissionKeys)
  .filter(key => !reading.includes(key) && !/_all(_|$)|^admin$|^superAdmin$|^wsm_modify_/.test(key)) as PermissionKey[]

test("whoever may read everybody's records changes none of them, in any app", async () => {
  // Both members have every app, so a refusal cannot come from a missing app.
  const known = { apps: apps.map(({ key }) => key) }
  const worker = await join({ ...known, keys: working })
  const reader = await join({ ...known, keys: [...working, ...reading] as PermissionKey[] })

  const body = { password_phrase: 'Long-enough-1' }
  const [tried, wrong] = [new Set<string>(), new Set<string>()]
  const lists = endpoints.filter(({ method, path }) => method === 'GET' && !path.includes('{'))
  for (const { path } of lists) {
    const below = endpoints.filter(({ path: at }) => at.startsWith(`${path}/{`))
    // Lists whose records can only be read have nothing to prove here.
    if (below.every(({ method }) => method === 'GET')) continue
    const idsFor = async ({ get }: typeof worker): Promise<number[]> =>
      ((await get(`${path}?per_page=100&branch_id=all`)).body.data ?? []).map(({ id }: { id: number }) => id)
    const own = await idsFor(worker)
    const others = (await idsFor(reader)).filter(id => !own.includes(id))
    // Without a record that only the reader sees there is nothing to try, and the path does not
    // count as tried.
    if (!others.length) continue
    tried.add(path)
    for (const { method, path: at } of below) {
      // The first parameter becomes the foreign record and any further one 1: with record 7,
      // a/{id}/b/{id} becomes a/7/b/1.
      const address = at.replace(/\{\w+\}/, String(others[0])).replace(/\{\w+\}/g, '1')
      const { status } = await reader[method.toLowerCase() as 'post' | 'put' | 'delete'](address, body)
      // An export only reads, whatever its method.
      const reads = method === 'GET' || at.endsWith('/export')
      // The path may name other records that do not exist.
      const right = !reads ? [403, 404] : at.split('{').length > 2 || at.endsWith('/reference') ? [200, 404] : [200]
      if (!right.includes(status)) wrong.add(`${method} ${at}: ${status}`)
    }
  }
  // These lists must have been tried, or the test could pass with hardly any foreign records in
  // the sample.
  const some = ['invoices/invoices', 'crm/calls', 'common/resources/customers', 'ams/assets'].map(at => `modules/${at}`)
  expect([...tried]).toEqual(expect.arrayContaining(some))
  expect([...wrong]).toEqual([])
})
