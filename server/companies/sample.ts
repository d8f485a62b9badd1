import { eq, isNotNull, sql } from 'drizzle-orm'
import { asOwner } from '../core/callers'
import { readAnew, type Context } from '../core/context'
import { rowsOf, type Database, type Db } from '../core/database'
import { meetNeeds } from '../core/needs'
import { hashPassword } from '../core/passwords'
import { firstDay, fixedRandom, type SampleMember, type Seeding } from '../core/seeding'
import { role } from '../core/schema'
import { tenants } from '../core/tenants'
import { apps } from '../modules'
import accounting from '../modules/accounting'
import { users } from '../modules/auth/tables'
import calls from '../modules/calls'
import { branches } from '../modules/common/tables'
import { customers } from '../modules/customers/tables'
import invoices from '../modules/invoices'
import projects from '../modules/projects'
import purchases from '../modules/purchases'
import sales from '../modules/sales'
import { rightsOf } from '../modules/team/rights'
import { members, permissionSets } from '../modules/team/tables'
import type { ServerSettings } from '../settings'
import { awaitOtherStarts } from './alone'
import { actor } from './actor'
import { newPassword, storeCompany } from './add'

/** What the start prints when it reaches these apps. */
const chapters = new Map([
  [accounting, 'accounts, customers, items and money'],
  [purchases, 'purchases'],
  [sales, 'sales orders and their payments'],
  [invoices, 'invoices'],
  [calls, 'calls, visits, leads and targets'],
  [projects, 'projects, quotations and expenses'],
])

/** Runs work of many transactions in a single one, so that an interrupted start leaves nothing half made. */
const allOrNothing = async (database: Database, work: (db: Db, joined: Database) => Promise<void>) => {
  let open: Db | undefined
  const joined: Database = {
    ...database,
    tenant: (tenant, step) => (open ? step(open) : database.tenant(tenant, step)),
    system: step => (open ? step(open) : database.system(step)),
  }
  await database.system(db => work((open = db), joined).finally(() => (open = undefined)))
}

const hour = 3_600_000
const day = 24 * hour

/** Counts days back from one fixed moment, so that a start across midnight keeps the order of events. */
const calendarAt = (present: Date, random: () => number): Pick<Seeding, 'daysAgo' | 'monthly'> => {
  const midnight = new Date(present).setUTCHours(0, 0, 0, 0)
  const morning = Math.max(midnight, new Date(present).setHours(0, 0, 0, 0), present.getTime() - 6 * hour)
  return {
    daysAgo: (days, hours = 9) => {
      const time = hours * hour + Math.floor(random() * 60) * 60_000
      return new Date(days ? midnight - days * day + time : morning + ((present.getTime() - morning) * time) / day)
    },
    monthly: date =>
      Array.from({ length: firstDay }, (_, index) => firstDay - 1 - index).filter(
        days => new Date(midnight - days * day).getUTCDate() === date,
      ),
  }
}

const portalUserId = async (db: Db) => {
  const [{ user_id }] = await db.select().from(customers).where(isNotNull(customers.user_id)).orderBy(customers.id)
  return user_id!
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
    ...calendarAt(new Date(), random),
    memberId: async name => (await idsOf(name)).id,
    memberIds: async names => {
      const ids = []
      for (const name of names) ids.push((await idsOf(name)).id)
      return ids
    },
    as: (name, circumstances) => actor(context, async () => (await idsOf(name)).user_id, circumstances),
    asCustomer: circumstances => actor(context, () => portalUserId(db), circumstances),
    grant: async (name, rights) => {
      const member = await memberNamed(name)
      const { apps, permissions } = await rightsOf(context, member)
      for (const [app, keys] of Object.entries(rights)) permissions[app] = united(permissions[app], keys)
      const [holder, id] = member.permission_set_id ? [permissionSets, member.permission_set_id] : [members, member.id]
      await db
        .update(holder)
        .set({ apps: united(apps, Object.keys(rights)), permissions })
        .where(eq(holder.id, id))
      readAnew(db)
    },
  }
}

/**
 * Tells the database how large the tables have become, because it plans queries by that. Otherwise it learns so only after
 * the transaction.
 */
const tellSizes = async (db: Db) => {
  const grown = await rowsOf(
    db,
    sql<{ name: string }>`
      select oid::regclass as name from pg_class
      where relkind = 'r' and relnamespace = current_schema()::regnamespace
        and pg_stat_get_xact_tuples_inserted(oid) > 2 * greatest(reltuples, 25)`,
  )
  if (!grown.length) return
  // Only their owner may analyze tables.
  await db.execute(sql`select set_config('role', 'none', true)`)
  await db.execute(sql.raw(`analyze ${grown.map(({ name }) => name).join()}`))
  await db.execute(sql`select set_config('role', ${role}, true)`)
}

/** If there is no company yet, makes a small one with a year of history. Returns the passwords that it has chosen. */
export const seedFirstCompany = async (
  database: Database,
  given: Pick<ServerSettings, 'DEMO_SUBDOMAIN' | 'OWNER_EMAIL' | 'OWNER_PASSWORD' | 'SAMPLE_PASSWORD'>,
  tell: (news: string) => void = () => {},
) => {
  const subdomain = given.DEMO_SUBDOMAIN
  const email = given.OWNER_EMAIL.toLowerCase()
  const isEmpty = async (db: Db) => !(await db.$count(tenants))
  if (!(await database.system(isEmpty))) return {}

  tell('Making a sample company with a year of trade. This happens once and takes about half a minute ...')
  const passwords = [given.OWNER_PASSWORD || newPassword(), given.SAMPLE_PASSWORD || newPassword()]
  const [ownerHash, sampleHash] = await Promise.all(passwords.map(password => hashPassword(password)))
  let made = false
  await allOrNothing(database, async (db, database) => {
    await awaitOtherStarts(db)
    if (!(made = await isEmpty(db))) return
    const tenant = await storeCompany(db, {
      subdomain,
      name: 'Nile Trading',
      state: 'installed',
      currency: 'EGP',
      country: 'EG',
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
      // Thousands of small queries: to plan each for its values would take longer than to run it.
      await db.execute(sql`select set_config('plan_cache_mode', 'force_generic_plan', true)`)
      for (const app of apps) {
        if (chapters.has(app)) tell(`  ${chapters.get(app)}`)
        if (!app.sample) continue
        await app.sample(seeding)
        await tellSizes(db)
      }
    })
  })
  if (!made) return {}
  return {
    password: given.OWNER_PASSWORD ? undefined : passwords[0],
    samplePassword: given.SAMPLE_PASSWORD ? undefined : passwords[1],
  }
}
