import { modelClass } from '@contract/models'
import { and, eq, getTableColumns, ne, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { among, kindOf } from '../../core/columns'
import { readAnew, readOnce, takeTurns, type Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { idsOf, type AnyRow } from '../../core/record'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { differ, matches } from '../../core/resource'
import { standardAccounts } from './chart'
import type { Role } from './roles'
import { freeCodes, type Parent } from './codes'
import { accounts, journalLines } from './tables'
import { texts } from './texts'

// Finds the accounts on which journals are posted, and makes those of customers, suppliers, cash boxes and others who own
// one.

/** A record of any kind: its class name and its id. */
export interface Reference {
  type: string
  id: number
}

/** The owner of an account. If he has several accounts, `purpose` says which one is meant. */
export interface Owner extends Reference {
  purpose?: string
}

/** Names an account by its role in the standard chart, by its id or by its owner. */
export type AccountRef = Role | number | Owner

export type AccountRow = typeof accounts.$inferSelect

export const walletTypes: string[] = [modelClass.treasury, modelClass.bankAccount]

export const isWallet = ({ targetable_type }: Pick<AccountRow, 'targetable_type'>) =>
  walletTypes.includes(targetable_type ?? '')

/**
 * One lock for all money and stock of a company. Take it first before any change to them, and before checking what is
 * owed.
 */
export const holdBooks = (context: Context) => takeTurns(context, 'books')

interface Owners<Row = AnyRow> {
  table: PgTable
  under: Role
  describe(row: Row, purpose: string): { name: string | AccountRow['name']; currency?: string | null }
  purposes: readonly string[]
  named?: PgColumn
}

const owners = new Map<string, Owners>()

/**
 * Gives the records of a table an account, or one account for each purpose. An account is made when it is first needed,
 * gets its owner's name and currency, and is deleted with him. Once it has lines, neither can be deleted. With the column
 * of his name (`named`), an owner is found among the accounts before he has one.
 */
export const defineAccountOwner = <T extends PgTable>(
  table: T,
  under: Role,
  describe: Owners<T['$inferSelect']>['describe'],
  purposes: Owners['purposes'] = [''],
  named?: PgColumn,
) => void owners.set(kindOf(table), { table, under, describe, purposes, named })

export const ownsAccounts = (type: string) => owners.has(type)

const ownedBy = ({ type, id }: Reference) => and(eq(accounts.targetable_type, type), eq(accounts.targetable_id, id))

const namesOf = (type: string, row: AnyRow, purpose: string) => {
  const { name, currency = null } = owners.get(type)!.describe(row, purpose)
  return { name: typeof name === 'string' ? { en: name, ar: name } : name, currency }
}

export const nextAccountCode = async (context: Context, parent?: Parent) => {
  await holdBooks(context)
  return (await freeCodes(context, 1, parent))[0]
}

const madeAtOnce = 1000

/** Makes accounts for owners of this kind who have none: for all of them, or for those with these ids. */
export const openAccounts = async (context: Context, type: string, ids?: number[]) => {
  await holdBooks(context)
  if (!owners.has(type)) throw notFound()
  const { table, under, purposes } = owners.get(type)!
  const key = getTableColumns(table).id
  const parent = await findAccount(context, under)
  for (const purpose of purposes) {
    const own = sql`own.targetable_type = ${type} and own.targetable_id = ${key} and own.purpose = ${purpose}`
    const lacking = await context.db
      .select()
      .from(table)
      .where(and(ids && among(key, ids), sql`not exists (select from ${accounts} own where ${own})`))
      .orderBy(key)
    for (let start = 0; start < lacking.length; start += madeAtOnce) {
      const rows = lacking.slice(start, start + madeAtOnce)
      const codes = await freeCodes(context, rows.length, parent)
      await context.db.insert(accounts).values(
        rows.map((row, index) => ({
          ...namesOf(type, row, purpose),
          code: codes[index],
          parent_id: parent.id,
          is_debtor: parent.is_debtor,
          system_account: true,
          targetable_type: type,
          targetable_id: row.id as number,
          purpose,
        })),
      )
    }
  }
}

/** Whoever looks for an account may mean that of a new customer or supplier. So the first few of them get theirs. */
export const openSearchedAccounts = async (context: Context, name: string, most = 10) => {
  for (const [type, { table, named }] of owners) {
    const found = named && matches([named], name)
    if (!found) continue
    const key = getTableColumns(table).id
    const own = sql`own.targetable_type = ${type} and own.targetable_id = ${key}`
    const lacking = await context.db
      .select({ id: key })
      .from(table)
      .where(and(found, sql`not exists (select from ${accounts} own where ${own})`))
      .limit(most)
    if (lacking.length) await openAccounts(context, type, idsOf(lacking) as number[])
  }
}

/**
 * The accounts that a transaction has used, because postings often need the same ones again. Call `readAnew` after
 * changing an account.
 */
const metAccounts = ({ db }: Context) => readOnce(db, 'accounts', async () => new Map<number, AccountRow>())

/** The account of a wallet, customer or supplier, if it exists already. */
export const existingAccount = async (context: Context, { purpose = '', type, id }: Owner) => {
  const met = await metAccounts(context)
  for (const account of met.values())
    if (account.targetable_id === id && account.targetable_type === type && account.purpose === purpose) return account
  const [found] = await context.db
    .select()
    .from(accounts)
    .where(and(ownedBy({ type, id }), eq(accounts.purpose, purpose)))
  if (found) met.set(found.id, found)
  return found as AccountRow | undefined
}

/** The account of a wallet, customer or supplier. If there is none, it is made. */
export const accountOf = async (context: Context, owner: Owner): Promise<AccountRow> => {
  const existing = await existingAccount(context, owner)
  if (existing) return existing
  if (owner.id) await openAccounts(context, owner.type, [owner.id])
  const made = await existingAccount(context, owner)
  if (!made) throw notFound()
  return made
}

/** Finds or makes the accounts of many owners at once, so that the postings which follow need not do it one by one. */
export const meetAccounts = async (context: Context, named: AccountRef[]) => {
  const met = await metAccounts(context)
  const owned = named.filter(account => typeof account === 'object')
  for (const type of new Set(owned.map(owner => owner.type))) {
    const ids = [...new Set(owned.flatMap(owner => (owner.type === type ? owner.id : [])))]
    await openAccounts(context, type, ids)
    const own = and(eq(accounts.targetable_type, type), among(accounts.targetable_id, ids))
    for (const account of await context.db.select().from(accounts).where(own)) met.set(account.id, account)
  }
}

/** The accounts in the same order as `named`. */
export const findAccounts = async (context: Context, named: AccountRef[]) => {
  const roles = named.some(account => typeof account === 'string') ? await standardAccounts(context) : undefined
  const ids: number[] = []
  for (const account of named)
    if (typeof account === 'object') ids.push((await accountOf(context, account)).id)
    else ids.push(typeof account === 'string' ? roles![account] : account)
  const met = await metAccounts(context)
  const others = ids.filter(id => !met.has(id))
  if (others.length)
    for (const account of await context.db.select().from(accounts).where(among(accounts.id, others)))
      met.set(account.id, account)
  return ids.map(id => {
    const account = met.get(id)
    if (!account) throw notFound()
    return account
  })
}

export const findAccount = async (context: Context, named: AccountRef) => (await findAccounts(context, [named]))[0]

/**
 * Those of these accounts that are below income or expenses. Kept, because a transaction usually needs the same ones
 * again.
 */
export const resultAccounts = async ({ db }: Context, ids: number[]) => {
  const known = await readOnce(db, 'result accounts', async () => new Map<number, boolean>())
  const others = ids.filter(id => !known.has(id))
  if (others.length) {
    const found = await db.select({ id: sql<number>`leaf` }).from(sql`(
      with recursive above as (
        select id as leaf, parent_id, role from ${accounts} where ${among(sql`id`, others)}
        union select above.leaf, parent.parent_id, parent.role from ${accounts} parent join above on parent.id = above.parent_id
      ) select leaf from above where role in ('income', 'expenses')) results`)
    for (const id of others) known.set(id, idsOf(found).includes(id))
  }
  return ids.filter(id => known.get(id))
}

/** Finds the account whose code a form has sent in this field. */
export const accountByCode = async ({ db }: Context, field: string, code: unknown) => {
  const [account] =
    typeof code !== 'object'
      ? await db
          .select()
          .from(accounts)
          .where(eq(accounts.code, String(code)))
      : []
  if (!account) throw invalid({ [field]: 'missing_record' })
  return account
}

export const hasLines = async ({ db }: Context, account: number) =>
  (await db.select({ id: journalLines.id }).from(journalLines).where(eq(journalLines.account_id, account)).limit(1))
    .length > 0

/**
 * SQL for pairs `(top_id, id)`: each chosen account together with itself and with every account below it, or only with
 * those that are `followed`. Use it to add up balances.
 */
export const withDescendants = (chosen: SQL = sql`true`, followed = sql`true`) => sql`(
  with recursive tree as (
    select id as top_id, id from ${accounts} where ${chosen}
    union select tree.top_id, below.id from ${accounts} below join tree on below.parent_id = tree.id where ${followed}
  ) select * from tree)`

/** SQL for an account's name in the caller's language. */
export const accountName = ({ locale }: Context) => sql<string>`${accounts.name}->>${sql.raw(`'${locale}'`)}`

const accountsOf = ({ db }: Context, owner: Reference) => db.select().from(accounts).where(ownedBy(owner))

/** Updates the name and currency of an owner's accounts. */
export const followOwner = async (context: Context, owner: Reference) => {
  const { table } = owners.get(owner.type)!
  const [row] = await context.db
    .select()
    .from(table)
    .where(eq(getTableColumns(table).id, owner.id))
  if (!row) throw notFound()
  for (const account of await accountsOf(context, owner)) {
    const names = namesOf(owner.type, row, account.purpose)
    if (!differ(names, account, 'name', 'currency')) continue
    await context.db.update(accounts).set(names).where(eq(accounts.id, account.id))
    readAnew(context.db)
  }
}

/** Owners in this currency whose account is kept in another one. */
export const ownersWithout = async ({ db }: Context, currency: string) => {
  const found: Reference[] = []
  for (const [type, { table }] of owners) {
    const { id, currency: own } = getTableColumns(table)
    if (!own) continue
    const rows = await db
      .select({ id: accounts.targetable_id })
      .from(accounts)
      .innerJoin(table, eq(id, accounts.targetable_id))
      .where(and(eq(accounts.targetable_type, type), eq(own, currency), ne(accounts.currency, currency)))
    found.push(...rows.map(row => ({ type, id: row.id! })))
  }
  return found
}

onRecordEvent(async (context, { name, table, record, changes }) => {
  if (table === accounts) readAnew(context.db)
  const owner = { type: kindOf(table), id: record.id }
  if (!owners.has(owner.type) || !['updated', 'deleted'].includes(name)) return
  if (name === 'updated') {
    // What has changed beside the record, such as its opening balance, names no account anew.
    const hasChanged = Object.keys(changes).some(field => field in getTableColumns(table))
    return hasChanged ? followOwner(context, owner) : undefined
  }
  for (const { id } of await accountsOf(context, owner)) {
    if (await hasLines(context, id)) throw new Refusal(409, texts.has_bookings)
    await context.db.delete(accounts).where(eq(accounts.id, id))
    readAnew(context.db)
  }
})
