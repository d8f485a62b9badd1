/*
 * Creates the first company when the database has no tenant yet. The tenant, its branches, its
 * owner and the basic settings come first, because the seeds of the apps receive their ids. Those
 * seeds then run in a fixed order with one shared set of tools and one shared source of random
 * numbers. On later starts nothing is written, and only the subdomain and the owner's address are
 * looked up.
 */
import { appRegistry } from '@contract/apps'
import { eq, sql } from 'drizzle-orm'
import { randomBytes, randomInt } from 'node:crypto'
import type { Database } from './core/database'
import { hashPassword } from './core/passwords'
import { fixedRandom, type Seeding } from './core/seeding'
import { users } from './modules/auth/tables'
import { seedCentral } from './modules/central'
import { seedCommon } from './modules/common/seed'
import { branches } from './modules/common/tables'
import { seedCustomers } from './modules/customers/seed'
import { seedItems } from './modules/items/seed'
import { seedSuppliers } from './modules/suppliers/seed'
import { settings } from './modules/settings/tables'
import { seedLocations } from './modules/locations/seed'
import { seedTeam } from './modules/team/seed'
import { members } from './modules/team/tables'
import { tenants } from './modules/tenancy/tables'
import type { ServerSettings } from './settings'

/** In the order in which the apps build on each other. */
const seeds: ((seeding: Seeding) => Promise<void>)[] = [
  seedTeam,
  seedCommon,
  seedCustomers,
  seedSuppliers,
  seedItems,
  seedLocations,
]

/**
 * Leaves out i, l, o, I, O, 0 and 1, which are easily mixed up when a password is copied by hand.
 */
const letters = 'abcdefghjkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'
/**
 * Twelve random characters and a fixed ending, which guarantees a sign, a digit and a capital in
 * every password.
 */
const newPassword = () => `${Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('')}-7K`

/** The first start creates a small company with a year of history; later starts only tell its name. */
export const seedFirstCompany = async (
  database: Database,
  given: Pick<ServerSettings, 'DEMO_SUBDOMAIN' | 'OWNER_EMAIL' | 'OWNER_PASSWORD'>,
) => {
  const subdomain = given.DEMO_SUBDOMAIN
  const email = given.OWNER_EMAIL.toLowerCase()
  const existing = await database.system(db => db.select().from(tenants).orderBy(tenants.id).limit(1))
  // Any tenant counts, even one with another subdomain than the setting, so a changed
  // DEMO_SUBDOMAIN does not create a second company.
  if (existing.length) {
    // The address comes from the database, since the owner's may differ from the setting by now.
    const owner = await database.tenant(existing[0].id, db =>
      db
        .select({ email: users.email })
        .from(members)
        .innerJoin(users, eq(users.id, members.user_id))
        .where(eq(members.is_owner, true)),
    )
    return { subdomain: existing[0].subdomain, email: owner[0]?.email ?? '' }
  }

  // An empty setting counts as none, hence || and not ??.
  const password = given.OWNER_PASSWORD || newPassword()
  const hash = await hashPassword(password)
  // One transaction: a start that is broken off leaves nothing half made.
  await database.system(async db => {
    await seedCentral(db)
    const [tenant] = await db
      .insert(tenants)
      .values({
        subdomain,
        name: 'Nile Trading',
        public_key: randomBytes(18).toString('base64url'),
        apps: Object.values(appRegistry).map(app => app.key),
      })
      .returning()
    // The inserts below name no tenant, so this has to come before them. The last argument limits
    // the setting to this transaction.
    await db.execute(sql`select set_config('app.tenant', ${String(tenant.id)}, true)`)

    const [cairo, alexandria] = await db
      .insert(branches)
      .values([{ name: 'Cairo', is_default: true }, { name: 'Alexandria' }])
      .returning()
    const [user] = await db
      .insert(users)
      .values({ first_name: 'Omar', last_name: 'Hassan', email, gender: 'male', password: hash })
      .returning()
    const [owner] = await db
      .insert(members)
      .values({ user_id: user.id, is_owner: true, title: 'General Manager', accepted_invite_at: new Date() })
      .returning()
    await db.insert(settings).values([
      { group: 'general', key: 'app_name', value: 'Nile Trading' },
      { group: 'general', key: 'app_currency', value: 'EGP' },
    ])

    // A fixed start gives the same choices on every new database, although the dates still count
    // from today.
    const random = fixedRandom(2026)
    const seeding: Seeding = {
      db,
      random,
      // With three entries, 0.5 gives index 1. An empty list gives undefined.
      pick: list => list[Math.floor(random() * list.length)],
      // Goes back whole days, then sets the hour in UTC and a random minute: daysAgo(1) is
      // yesterday between 9:00 and 9:59. Each call uses up a random number, so an additional call
      // shifts all later choices. With 0 days the moment can still lie ahead.
      daysAgo: (days, hour = 9) => {
        const moment = new Date(Date.now() - days * 86_400_000)
        moment.setUTCHours(hour, Math.floor(random() * 60), 0, 0)
        return moment
      },
      members: [owner.id],
      branches: [cairo.id, alexandria.id],
      password: hash,
    }
    // One at a time, because later seeds build on earlier ones and all draw from the same random
    // numbers.
    for (const seed of seeds) await seed(seeding)
  })
  // A generated password is handed back here because only its hash is stored; a given one is left
  // out, since whoever set it knows it.
  return { subdomain, email, password: given.OWNER_PASSWORD ? undefined : password }
}
