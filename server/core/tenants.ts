/*
 * Keeps the central table of companies and finds the one a request asks for, by public key or by
 * subdomain. The key lookup uses a short-lived cache per database and refuses during a
 * maintenance; the subdomain lookup reads the table each time and does not check for one. Both end
 * in the same 404 when no row is found, and neither looks at `state`.
 */
import { eq } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { centralTable, list, moment } from './columns'
import { ofAllCompanies, type Company } from './context'
import type { Database } from './database'
import { Refusal } from './refusal'

export const tenants = centralTable(
  'tenants',
  {
    subdomain: text().notNull(),
    public_key: text().notNull(),
    name: text().notNull(),
    state: text({ enum: ['pending', 'installing', 'installed'] })
      .notNull()
      .default('installed'),
    /** Keys of the enabled apps. */
    apps: list(),
    maintenance_until: moment(),
  },
  { unique: [['subdomain'], ['public_key']] },
)

export type Tenant = typeof tenants.$inferSelect

export const installedTenants = (database: Database) =>
  database.system(db => db.select().from(tenants).where(eq(tenants.state, 'installed')).orderBy(tenants.id))

const known = new WeakMap<Database, Map<string, { tenant: Tenant; until: number }>>()

const notFound = () => new Refusal(404, 'tenant_not_found')

type Asking = Pick<Company, 'database' | 'inLine'>

/** Kept for some seconds, because every request needs it. */
const tenantByKey = async (asking: Asking, key: string): Promise<Tenant> => {
  const { database } = asking
  const cache = known.get(database) ?? known.set(database, new Map()).get(database)!
  const held = cache.get(key)
  if (held && held.until > Date.now()) return held.tenant
  const [tenant] = key
    ? await ofAllCompanies(asking, db => db.select().from(tenants).where(eq(tenants.public_key, key)))
    : []
  if (!tenant) throw notFound()
  // Only hits are kept, so an unknown key is looked up again each time. A changed row can be
  // answered in its former form for up to five seconds.
  cache.set(key, { tenant, until: Date.now() + 5000 })
  return tenant
}

/** The seconds until a maintenance is expected to end. */
export const maintenanceOf = ({ maintenance_until }: Tenant) =>
  Math.max(0, Math.ceil(((maintenance_until?.getTime() ?? 0) - Date.now()) / 1000))

/** Finds the tenant of a public key. Refuses during a maintenance. */
export const findTenantByKey = async (asking: Asking, key = '') => {
  const tenant = await tenantByKey(asking, key)
  // Reckoned anew for cached tenants too. Rounding up turns 400 ms into 1, so the refusal lasts to
  // the very end.
  if (maintenanceOf(tenant)) throw new Refusal(503, 'maintenance')
  return tenant
}

export const findTenantBySubdomain = async (asking: Asking, subdomain: string) => {
  // Only the asked name is normalised, so a subdomain stored with capitals would not be found.
  const named = eq(tenants.subdomain, subdomain.trim().toLowerCase())
  const [tenant] = await ofAllCompanies(asking, db => db.select().from(tenants).where(named))
  if (!tenant) throw notFound()
  return tenant
}
