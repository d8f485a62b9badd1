import { appRegistry } from '@contract/apps'
import { sql } from 'drizzle-orm'
import { randomBytes, randomInt } from 'node:crypto'
import type { Db } from '../core/database'
import { role } from '../core/schema'
import { users } from '../modules/auth/tables'
import { settings } from '../modules/settings/tables'
import { members } from '../modules/team/tables'
import { tenants, type Tenant } from '../modules/tenancy/tables'

const letters = 'abcdefghjkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const newPassword = () => `${Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('')}-7K`

export interface NewCompany extends Pick<Tenant, 'subdomain' | 'name' | 'state'> {
  currency: string
  owner: typeof users.$inferInsert
}

/** A company with all apps and its owner. From here on the system's transaction sees only this company's records. */
export const storeCompany = async (db: Db, { owner, currency, ...company }: NewCompany) => {
  const apps = Object.values(appRegistry).map(app => app.key)
  const public_key = randomBytes(18).toString('base64url')
  const [tenant] = await db
    .insert(tenants)
    .values({ ...company, public_key, apps })
    .returning()
  await db.execute(sql`select set_config('role', ${role}, true), set_config('app.tenant', ${String(tenant.id)}, true)`)

  const [user] = await db.insert(users).values(owner).returning()
  await db.insert(members).values({ user_id: user.id, is_owner: true, accepted_invite_at: new Date() })
  await db.insert(settings).values([
    { group: 'general', key: 'app_name', value: company.name },
    { group: 'general', key: 'app_currency', value: currency },
  ])
  return tenant
}
