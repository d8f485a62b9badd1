/*
 * Checks that saving a record with an empty body, or with one text it already has, alters nothing
 * else in it. The endpoints are taken from the registered list, so a new one is covered without a
 * change here. For each, a few records are looked up through the lists, read, saved and read
 * again, and the differences are gathered into one report. All requests use one sample company and
 * the session of its owner.
 */
import { expect, test } from 'vitest'
import { createApp } from './core/app'
import { asOwner } from './core/callers'
import type { Endpoint } from './core/endpoint'
import { endpoints } from './modules'
import { startSession } from './modules/auth/sessions'
import { sampleCompany } from './testing/sample'

const { database, tenant } = await sampleCompany()
const token = await asOwner({ database, tenant }, context => startSession(context, context.user!.id))

type Row = Record<string, any>
/**
 * Drops updated_at and version at every depth, because a save may rightly change them.
 */
const plain = (value: unknown) =>
  JSON.parse(JSON.stringify(value, (key, entry) => (key === 'updated_at' || key === 'version' ? undefined : entry)))
/**
 * Names each differing value by its path: { a: { b: 1 } } against { a: { b: 2 } } gives "a.b: 1
 * became 2". Keys of both sides are visited, so added and lost ones show too, while a mere change
 * in the order of keys yields nothing.
 */
const differences = (before: any, after: any, at = ''): string[] => {
  if (JSON.stringify(before) === JSON.stringify(after)) return []
  if (![before, after].every(value => value && typeof value === 'object'))
    return [`${at}: ${JSON.stringify(before)} became ${JSON.stringify(after)}`]
  return [...new Set([...Object.keys(before), ...Object.keys(after)])].flatMap(key =>
    differences(before[key], after[key], at && key ? `${at}.${key}` : key),
  )
}

/**
 * Paths that end in a parameter, and so address one record.
 */
const singles = endpoints.filter(({ path }) => /\{\w+\}$/.test(path))
const readingOf = ({ path }: Endpoint) => singles.find(({ method, path: at }) => method === 'GET' && at === path)

const app = createApp(database, endpoints)
const ask = async (method: string, path: string, body?: Row) => {
  const answer = await app.request(`/tenancy/${path}`, {
    method,
    headers: { 'tenant-key': tenant.public_key, authorization: `Bearer ${token}` },
    body: body && JSON.stringify(body),
  })
  return { status: answer.status, body: (await answer.json().catch(() => ({}))) as Row }
}

/** The addresses of a few records at a path, including records below others. */
const placesAt = async (path: string, most = 3): Promise<string[]> => {
  // For a/{id}/b this gives a and /b: records of a are found first, and each leads to a list of
  // its own. Deeper paths repeat this, because the first group takes as much as it can.
  const above = /^(.*)\/\{\w+\}(\/.+)$/.exec(path)
  const lists = above ? (await placesAt(above[1], 8)).map(place => place + above[2]) : [path]
  const places: string[] = []
  for (const list of lists) {
    const { data } = (await ask('GET', `${list}?per_page=30&branch_id=all`)).body
    const rows: Row[] = Array.isArray(data) ? data : Object.values(data ?? {})
    // Takes rows from the whole list and not just its start: with 30 rows and at most 3 wanted,
    // those at 0, 10 and 20.
    const spread = rows.filter((_, index) => index % Math.ceil(rows.length / most) === 0)
    places.push(...spread.flatMap(row => (row?.id ? `${list}/${row.id}` : [])))
    if (places.length >= most) break
  }
  return places.slice(0, most)
}

/** Endpoints that always do the same with a record, whatever is sent. */
const acting = ['modules/prod/receipts/{id}']

test('a change that names little leaves all else as it is', async () => {
  const wrong: string[] = []
  const changed = new Set<string>()
  const changing = singles.filter(endpoint => ['PUT', 'POST'].includes(endpoint.method) && readingOf(endpoint))
  for (const { method, path } of changing.filter(({ path }) => !acting.includes(path)))
    for (const place of await placesAt(path.replace(/\/\{\w+\}$/, ''))) {
      const look = async () => plain((await ask('GET', place)).body.data)
      // Read once before both bodies, so damage done by the first also shows after the second.
      const start = await look()
      const text = ['notes', 'name', 'title', 'description'].find(name => start?.[name])
      for (const body of [{}, ...(text ? [{ [text]: start[text] }] : [])]) {
        const { status, body: answer } = await ask(method, place, body)
        if (status === 200) changed.add(path)
        // 403 and 409 are accepted, since a record's state or the rights may forbid a change.
        // After 200 the record is compared; any other status reports the answer itself.
        const found = [403, 409].includes(status)
          ? []
          : status === 200
            ? differences(start, await look())
            : [JSON.stringify(answer)]
        if (found.length) wrong.push(`${method} ${place} ${JSON.stringify(body)}: ${found.join('; ')}`)
      }
    }
  expect(wrong.join('\n')).toBe('')
  // Without this the test would also pass if the lists were empty or nearly every change were
  // refused.
  expect(changed.size).toBeGreaterThan(100)
})
