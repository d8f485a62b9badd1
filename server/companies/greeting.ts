import { asOwner } from '../core/callers'
import type { Database } from '../core/database'
import { tenants } from '../core/tenants'
import { loginAddress } from './add'

const mostNamed = 5

/** The text that a start prints: where the first companies log in, and the passwords of a new sample company. */
export const greeting = async (database: Database, made: { password?: string; samplePassword?: string }) => {
  const lines: [string, string][] = []
  for (const tenant of await database.system(db => db.select().from(tenants).orderBy(tenants.id).limit(mostNamed))) {
    const owner = await asOwner({ database, tenant }, async ({ user }) => user!.email).catch(() => 'none is active')
    lines.push(['Quorvantis', loginAddress(tenant)], ['Company', tenant.subdomain], ['Owner', owner])
  }
  if (made.password) lines.push(['Password', `${made.password}  (shown only now)`])
  if (made.samplePassword) lines.push(['Others', `${made.samplePassword}  (mona@demo.example and her colleagues)`])
  return lines.map(([name, value]) => `${name.padEnd(12)}${value}`).join('\n')
}
