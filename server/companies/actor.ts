import { sql } from 'drizzle-orm'
import { Written } from '../core/answers'
import { inBackground, readAnew, readOnce, type Company, type Context } from '../core/context'
import { companyTimeZone } from '../core/dates'
import { byPrecedence, refusalOf, type Endpoint } from '../core/endpoint'
import { onRecordEvent } from '../core/events'
import { readQuery } from '../core/query'
import { Refusal } from '../core/refusal'
import type { Actor, Circumstances } from '../core/seeding'
import { say } from '../core/texts'
import { endpoints } from '../modules'
import { actAs } from '../modules/auth/identify'
import { members, permissionSets } from '../modules/team/tables'

const routes = [...endpoints].sort(byPrecedence).map(endpoint => ({
  endpoint,
  pattern: new RegExp(`^${endpoint.path.replace(/\{(\w+)\}/g, '(?<$1>[^/]+)')}$`),
}))

const request = async (context: Context, method: Endpoint['method'], address: string, body: object) => {
  const [path, search] = address.split('?')
  const route = routes.find(({ endpoint, pattern }) => endpoint.method === method && pattern.test(path))
  if (!route) throw new Error(`There is no ${method} ${path}`)
  Object.assign(context, {
    params: { ...route.pattern.exec(path)!.groups },
    query: readQuery(new URLSearchParams(search).entries()),
    body: JSON.parse(JSON.stringify(body)),
  })
  try {
    const refusal = refusalOf(context, route.endpoint)
    if (refusal) throw refusal
    const result = await route.endpoint.answer(context)
    const given = typeof result === 'function' ? await result() : result
    const answer = given instanceof Written ? JSON.parse(given.json) : given
    return answer?.data ?? answer
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    const fields = Object.entries(error.errors ?? {}).map(([field, text]) => `${field}: ${say('en', text, field)}`)
    const reasons = [say('en', error.text), ...fields].join('; ')
    throw new Error(`${method} ${address} was refused to ${context.user?.name}: ${reasons}`, { cause: error })
  }
}

onRecordEvent(({ db }, { table }) => {
  if (table === members || table === permissionSets) readAnew(db)
})

/**
 * Puts a user into the context. His rights are read once per transaction, because all work of the sample company's
 * people is done in one.
 */
const enter = async (context: Context, user: number) => {
  const { member, customer, can, ...found } = await readOnce(context.db, `acting user ${user}`, async () => {
    const own = { ...context }
    await actAs(own, user)
    return own
  })
  Object.assign(context, { member, customer, can, user: found.user })
}

/** Makes requests as a user, without a browser. */
export const actor = (company: Company, userId: () => Promise<number>, { branch, on }: Circumstances = {}): Actor => {
  const run: Actor['run'] = async work => {
    const user = await userId()
    return inBackground(company, async context => {
      const backdate = (to: string) => context.db.execute(sql`select set_config('app.backdated', ${to}, true)`)
      Object.assign(context, { branch, backdated: on, address: 'local', header: () => undefined })
      await enter(context, user)
      context.timeZone = await companyTimeZone()(context)
      if (on) await backdate(on.toISOString())
      const result = await work(context)
      if (on) await backdate('')
      return result
    })
  }
  const send =
    (method: Endpoint['method']) =>
    (path: string, body = {}) =>
      run(context => request(context, method, path, body))
  return { run, get: send('GET'), post: send('POST'), put: send('PUT') }
}
