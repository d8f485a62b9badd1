import { eq } from 'drizzle-orm'
import { takeTurns, type Context } from '../core/context'
import type { Database } from '../core/database'
import { apps } from '../modules'
import { asOwner } from '../modules/auth/owner'
import { metNeeds, tenants } from '../modules/tenancy/tables'

const needs = apps.flatMap(app => Object.entries(app.needs ?? {}))
const twice = needs.find(([name], index) => needs.findIndex(([other]) => other === name) < index)
if (twice) throw new Error(`Two apps call a need "${twice[0]}"`)

/** Gives a company what the apps need and it has not been given yet: all of it, or nothing. */
export const meetNeeds = (company: Pick<Context, 'database' | 'tenant'>) =>
  asOwner(company, async context => {
    await takeTurns(context, 'needs')
    const met = new Set((await context.db.select().from(metNeeds)).map(({ name }) => name))
    const open = needs.filter(([name]) => !met.has(name))
    for (const [, meet] of open) await meet(context)
    if (open.length) await context.db.insert(metNeeds).values(open.map(([name]) => ({ name })))
  })

/** For companies that are older than an app. */
export const meetNeedsOfAll = async (database: Database) => {
  const installed = await database.system(db => db.select().from(tenants).where(eq(tenants.state, 'installed')))
  for (const tenant of installed) await meetNeeds({ database, tenant })
}
