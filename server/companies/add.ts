import { appRegistry } from '@contract/apps'
import { eq, like, sql } from 'drizzle-orm'
import { randomBytes, randomInt } from 'node:crypto'
import appNames from '../../client/locales/en/apps.json'
import { workingBranch } from '../core/branch-numbers'
import { asOwner } from '../core/callers'
import type { Database, Db } from '../core/database'
import { hashPassword } from '../core/passwords'
import { role } from '../core/schema'
import { tenants, type Tenant } from '../core/tenants'
import { users } from '../modules/auth/tables'
import { countries, currencies } from '../modules/central/tables'
import { standardTreasury } from '../modules/books'
import { usualCurrency } from '../modules/common/exchange-rates'
import { settings } from '../modules/settings/tables'
import { members } from '../modules/team/tables'
import { installCompany } from '../modules/tenancy'
import { tenantAddress } from '../settings'

const letters = 'abcdefghjkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const newPassword = () => `${Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('')}-7K`

const allApps = Object.values(appRegistry).map(app => app.key as string)
export const describedApps = () => allApps.map(key => `${key} (${(appNames as Record<string, string>)[key]})`)

interface NewCompany extends Pick<Tenant, 'subdomain' | 'name' | 'state'> {
  apps?: string[]
  currency: string
  country: string
  owner: typeof users.$inferInsert
}

/** Of a country with several time zones, the one in which most of its companies work. */
const mainZones: Record<string, string> = {
  AR: 'America/Argentina/Buenos_Aires',
  AU: 'Australia/Sydney',
  BR: 'America/Sao_Paulo',
  CA: 'America/Toronto',
  CL: 'America/Santiago',
  ES: 'Europe/Madrid',
  MX: 'America/Mexico_City',
  NZ: 'Pacific/Auckland',
  PT: 'Europe/Lisbon',
  RU: 'Europe/Moscow',
  US: 'America/New_York',
}

const zoneOf = (country: string) => {
  // Which of the two exists depends on the version of Node.js.
  const region = new Intl.Locale(`und-${country}`) as { timeZones?: string[]; getTimeZones?(): string[] }
  return mainZones[country] ?? (region.getTimeZones?.() ?? region.timeZones)?.[0] ?? 'UTC'
}

/**
 * Stores a company with its owner; it has all apps unless some are named. After this, the system's transaction sees
 * only this company's records.
 */
export const storeCompany = async (db: Db, { owner, currency, country, apps = allApps, ...company }: NewCompany) => {
  const public_key = randomBytes(18).toString('base64url')
  const [tenant] = await db
    .insert(tenants)
    .values({ ...company, public_key, apps })
    .returning()
  await db.execute(sql`select set_config('role', ${role}, true), set_config('app.tenant', ${String(tenant.id)}, true)`)

  const [user] = await db
    .insert(users)
    .values({ country_code: country, ...owner })
    .returning()
  await db.insert(members).values({ user_id: user.id, is_owner: true, accepted_invite_at: new Date() })
  await db.insert(settings).values([
    { group: 'general', key: 'app_name', value: company.name },
    { group: 'invoices', key: 'issuer_name', value: company.name },
    { group: 'general', key: 'app_currency', value: currency },
    { group: 'general', key: 'app_country_code', value: country },
    { group: 'general', key: 'app_timezone', value: zoneOf(country) },
  ])
  return tenant
}

export const loginAddress = (tenant: Pick<Tenant, 'subdomain'>) => tenantAddress({ tenant }, '/auth/login')

export const faultOfSubdomain = (subdomain: string) =>
  /^[a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?$/.test(subdomain)
    ? undefined
    : `"${subdomain}" is no subdomain: use up to 63 Latin letters, digits and inner hyphens.`

export const faultOfEmail = (email: string) =>
  /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(email) ? undefined : `"${email}" is no e-mail address.`

export interface CompanyOrder {
  subdomain: string
  email: string
  name?: string
  /** Without one, the country's. */
  currency?: string
  /** Without one, the currency's, if only one country uses it. */
  country?: string
  /** Keys of its apps, separated by commas. By default it gets all. */
  apps?: string
}

interface AddedCompany {
  address: string
  email: string
  /** What only a company that is new has to tell. */
  password?: string
  country?: string
  timeZone?: string
}

/** Gives a company that exists the apps that the order names. */
const addApps = async (database: Database, tenant: Tenant, email: string, apps?: string[]) => {
  const refused = `There is a company "${tenant.subdomain}" already`
  if (!apps) return { refused: `${refused}. To give it further apps, name them with --apps.` }
  const owner = await asOwner({ database, tenant }, async ({ user }) => user!.email)
  if (owner !== email) return { refused: `${refused}, and its owner is ${owner}.` }
  const united = [...new Set([...tenant.apps, ...apps])]
  await database.system(db => db.update(tenants).set({ apps: united }).where(eq(tenants.id, tenant.id)))
  return { address: loginAddress(tenant), email }
}

const normalized = ({ subdomain, email }: CompanyOrder) => [subdomain, email].map(text => text.trim().toLowerCase())
const appsIn = ({ apps }: CompanyOrder) => apps?.split(',').map(key => key.trim())

/** What is wrong with an order, whatever the database holds. */
export const faultOfOrder = (order: CompanyOrder) => {
  const [subdomain, email] = normalized(order)
  const unknown = appsIn(order)?.find(key => !allApps.includes(key))
  return (
    faultOfSubdomain(subdomain) ??
    faultOfEmail(email) ??
    (unknown === undefined ? undefined : `There is no app "${unknown}". There are ${describedApps().join(', ')}.`)
  )
}

/** A currency and its home country have the same first letters. Shared ones such as the euro have no home. */
const homeIn = async (
  db: Db,
  { currency: money, country: place }: CompanyOrder,
): Promise<{ refused: string } | Pick<NewCompany, 'currency' | 'country'>> => {
  const [wanted, named] = [money, place].map(code => code?.trim().toUpperCase())
  const known = async (code: string) => (await db.$count(countries, eq(countries.code, code))) > 0
  if (named && !(await known(named))) return { refused: `"${named}" is not the code of a country.` }
  const usual = named ? like(currencies.code, `${named}_`) : eq(currencies.code, usualCurrency)
  const [found] = await db
    .select()
    .from(currencies)
    .where(wanted ? eq(currencies.code, wanted) : usual)
  if (!found)
    return { refused: wanted ? `"${wanted}" is not the code of a currency.` : 'Name the currency with --currency.' }
  const country = named ?? found.code.slice(0, 2)
  if (!named && !(await known(country)))
    return { refused: `Several countries pay in ${found.code}: name the company's with --country, such as DE.` }
  return { currency: found.code, country }
}

/**
 * Adds a company without sample data, which its owner and programs can use at once. If there is one of this name, it
 * gets the apps that the order names.
 */
export const addCompany = async (
  database: Database,
  order: CompanyOrder,
): Promise<{ refused: string } | AddedCompany> => {
  const [subdomain, email] = normalized(order)
  const fault = faultOfOrder(order)
  if (fault) return { refused: fault }

  const wanted = appsIn(order)
  const apps = wanted && [...new Set([appRegistry.Common.key, ...wanted])]

  const named = eq(tenants.subdomain, subdomain)
  const [there] = await database.system(db => db.select().from(tenants).where(named))
  if (there) return addApps(database, there, email, wanted)

  const password = newPassword()
  const owner = { first_name: email.split('@')[0], email, password: await hashPassword(password) }
  const added = await database.system(async db => {
    const home = await homeIn(db, order)
    if ('refused' in home) return home
    const name = order.name?.trim() || subdomain
    return { home, tenant: await storeCompany(db, { subdomain, name, state: 'pending', owner, apps, ...home }) }
  })
  if ('refused' in added) return added
  const { tenant, home } = added
  await installCompany({ database, tenant })
  // The owner finds his cash box, so that the first sale need not make one beside his.
  await asOwner({ database, tenant }, async context =>
    standardTreasury(context, (await workingBranch(context))!, home.currency),
  )
  return { address: loginAddress(tenant), email, password, country: home.country, timeZone: zoneOf(home.country) }
}
