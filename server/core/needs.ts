import { text } from 'drizzle-orm/pg-core'
import { declaredByApps } from './app-module'
import { asOwner } from './callers'
import { table } from './columns'
import { takeTurns, type Company, type Context } from './context'
import type { Database } from './database'
import { logFailure, tellingHowFar, type Tell } from './start'
import { installedTenants } from './tenants'

/** Which needs of the apps have been met for this company. */
export const metNeeds = table('met_needs', { name: text().notNull() }, { unique: [['name']] })

/**
 * Meets all needs of the apps that this company does not have yet, or none if one fails. Records with only one name get
 * it in `locale`.
 */
export const meetNeeds = (
  { locale = 'en', ...company }: Company & { locale?: Context['locale'] },
  needs = declaredByApps('needs'),
  tell?: Tell,
) =>
  asOwner(company, async context => {
    await takeTurns(context, 'needs')
    const met = new Set((await context.db.select().from(metNeeds)).map(({ name }) => name))
    const open = Object.keys(needs).filter(name => !met.has(name))
    if (!open.length) return
    tell?.(`Bringing the data of "${company.tenant.subdomain}" in line: ${open.join(', ')}`)
    let present = open[0]
    const place = () => `${present}, ${open.indexOf(present) + 1} of ${open.length}`
    await tellingHowFar(tell, place, async () => {
      for (present of open) await needs[present]({ ...context, locale })
    })
    await context.db.insert(metNeeds).values(open.map(name => ({ name })))
  })

/** For companies that are older than an app. If one company fails, the others are still served. */
export const meetNeedsOfAll = async (database: Database, tell: Tell) => {
  for (const tenant of await installedTenants(database))
    await meetNeeds({ database, tenant }, undefined, tell).catch(error =>
      logFailure(`needs of "${tenant.subdomain}"`, error),
    )
}
