import { eq } from 'drizzle-orm'
import { asOwner } from '../core/callers'
import type { Context } from '../core/context'
import type { Database, Db } from '../core/database'
import { meetNeeds } from '../core/needs'
import { hashPassword } from '../core/passwords'
import { fixedRandom, type SampleMember, type Seeding } from '../core/seeding'
import { tenants } from '../core/tenants'
import { apps } from '../modules'
import { users } from '../modules/auth/tables'
import { branches } from '../modules/common/tables'
import { rightsOf } from '../modules/team/rights'
import { members, permissionSets } from '../modules/team/tables'
import type { ServerSettings } from '../settings'
import { actor } from './actor'
import { newPassword, storeCompany } from './add'

/** Work of many transactions in a single one, so that a start that is broken off leaves nothing half made. */
const allOrNothing = async (database: Database, work: (db: Db, joined: Database) => Promise<void>) => {
  let open: Db | undefined
  const joined: Database = {
    ...database,
    tenant: (tenant, step) => (open ? step(open) : database.tenant(tenant, step)),
    system: step => (open ? step(open) : database.system(step)),
  }
  await database.system(db => work((open = db), joined).finally(() => (open = undefined)))
}

const seedingOf = (context: Context, given: Pick<Seeding, 'branches' | 'password'>): Seeding => {
  const { db } = context
  const random = fixedRandom(2026)
  const memberNamed = async (name: SampleMember) => {
    const named = name === 'omar' ? eq(members.is_owner, true) : eq(users.email, `${name}@demo.example`)
    const [found] = await db.select().from(members).innerJoin(users, eq(users.id, members.user_id)).where(named)
    return found.members
  }
  const known = new Map<SampleMember, { id: number; user_id: number }>()
  const idsOf = async (name: SampleMember) => known.get(name) ?? known.set(name, await memberNamed(name)).get(name)!
  const united = (one: string[] = [], other: string[] = []) => [...new Set([...one, ...other])]
  return {
    ...given,
    context,
    db,
    random,
    members: [context.member!.id],
    pick: list => list[Math.floor(random() * list.length)],
    daysAgo: (days, hour = 9) => {
      const moment = new Date(Date.now() - days * 86_400_000)
      moment.setUTCHours(hour, Math.floor(random() * 60), 0, 0)
      return moment
    },
    memberId: async name => (await idsOf(name)).id,
    as: (name, circumstances) => actor(context, async () => (await idsOf(name)).user_id, circumstances),
    grant: async (name, rights) => {
      const member = await memberNamed(name)
      const { apps, permissions } = await rightsOf(context, member)
      for (const [app, keys] of Object.entries(rights)) permissions[app] = united(permissions[app], keys)
      const [holder, id] = member.permission_set_id ? [permissionSets, member.permission_set_id] : [members, member.id]
      await db
        .update(holder)
        .set({ apps: united(apps, Object.keys(rights)), permissions })
        .where(eq(holder.id, id))
    },
  }
}

/** Where there is no company yet, makes a small one with a year of history, and tells the passwords that it has made up. */
export const seedFirstCompany = async (
  database: Database,
  given: Pick<ServerSettings, 'DEMO_SUBDOMAIN' | 'OWNER_EMAIL' | 'OWNER_PASSWORD' | 'SAMPLE_PASSWORD'>,
) => {
  const subdomain = given.DEMO_SUBDOMAIN
  const email = given.OWNER_EMAIL.toLowerCase()
  if (await database.system(db => db.$count(tenants))) return {}

  const passwords = [given.OWNER_PASSWORD || newPassword(), given.SAMPLE_PASSWORD || newPassword()]
  const [ownerHash, sampleHash] = await Promise.all(passwords.map(password => hashPassword(password)))
  await allOrNothing(database, async (db, database) => {
    const tenant = await storeCompany(db, {
      subdomain,
      name: 'Nile Trading',
      state: 'installed',
      currency: 'EGP',
      owner: { first_name: 'Omar', last_name: 'Hassan', email, gender: 'male', password: ownerHash },
    })
    await db.update(members).set({ title: 'General Manager' })
    const places = await db
      .insert(branches)
      .values([{ name: 'Cairo', is_default: true }, { name: 'Alexandria' }])
      .returning()
    await meetNeeds({ database, tenant })
    await asOwner({ database, tenant }, async context => {
      const seeding = seedingOf(context, { branches: places.map(({ id }) => id), password: sampleHash })
      for (const app of apps) await app.sample?.(seeding)
    })
  })
  return {
    password: given.OWNER_PASSWORD ? undefined : passwords[0],
    samplePassword: given.SAMPLE_PASSWORD ? undefined : passwords[1],
  }
}
