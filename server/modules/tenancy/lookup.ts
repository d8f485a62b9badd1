/*
 * Finds a tenant by its public key and remembers it for five seconds per database, so a change to
 * a tenant can go unnoticed that long. Failed lookups are not remembered.
 */
import { eq } from 'drizzle-orm'
import type { Database } from '../../core/database'
import { Refusal } from '../../core/refusal'
import { tenants, type Tenant } from './tables'

/**
 * Weak keys let the entries of a discarded database be collected with it.
 */
const known = new WeakMap<Database, Map<string, { tenant: Tenant; until: number }>>()

/** The tenant of a public key. Kept for some seconds, because every request asks. */
export const findTenantByKey = async (database: Database, key = ''): Promise<Tenant> => {
  const cache = known.get(database) ?? known.set(database, new Map()).get(database)!
  const held = cache.get(key)
  if (held && held.until > Date.now()) return held.tenant
  const [tenant] = key ? await database.system(db => db.select().from(tenants).where(eq(tenants.public_key, key))) : []
  if (!tenant) throw new Refusal(404, 'tenant_not_found')
  cache.set(key, { tenant, until: Date.now() + 5000 })
  return tenant
}
