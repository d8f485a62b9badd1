import type { AppKey } from '@contract/apps'
import { isTruthy } from '@contract/values'
import { and, eq, isNull, sql, type SQL } from 'drizzle-orm'
import { done, paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { asId } from '../../core/query'
import { one, record, type RecordFrom } from '../../core/record'
import { notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { inWorkingBranch, matches, resource } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import {
  accountOf,
  accountRecord,
  hasLines,
  holdBooks,
  nextAccountCode,
  openSearchedAccounts,
  ownsAccounts,
  totalsOf,
  withDescendants,
  type AccountRow,
} from '../books'
import { accounts, journalLines } from '../books/tables'
import { branches } from '../common/tables'
import { texts } from './texts'
import { childrenOf, mostFound } from './tree'

const path = 'modules/ga/accounts'

/** The forms of these apps let users choose accounts. That does not show them any balances. */
const choosers: AppKey[] = ['ga', 'general-finances', 'ams']

const branchRecord = record(branches)
const balances = async (context: Context, rows: AccountRow[], lines?: SQL) =>
  (await totalsOf(context, rows, lines)).map(({ total_amount }) => total_amount)

const chartAccount = record(accounts, {
  ...accountRecord.fields,
  branch: one('branch_id', () => branchRecord),
  total_amount: (context, rows: AccountRow[]) => balances(context, rows),
  branched_balance: (context, rows: AccountRow[], records: { total_amount: number }[]) => {
    const ofBranch = inWorkingBranch(context, journalLines.branch_id)
    return ofBranch ? balances(context, rows, ofBranch) : records.map(({ total_amount }) => total_amount)
  },
})

const foundAccount = record(accounts, {
  ...accountRecord.fields,
  /** Beginning with the highest. */
  ancestors: async ({ db, locale }, rows: AccountRow[]) => {
    const mains = await db.select().from(accounts).where(eq(accounts.is_branch, false))
    const above = (id: number | null): { name: string }[] => {
      const parent = mains.find(main => main.id === id)
      return parent ? [...above(parent.parent_id), { name: parent.name[locale] }] : []
    }
    return rows.map(({ parent_id }) => above(parent_id))
  },
})

export type ChartAccount = RecordFrom<typeof chartAccount>
export type FoundAccount = RecordFrom<typeof foundAccount>

const within = (id: number) => sql`(select id from ${withDescendants(eq(accounts.id, id))} below)`

const searched = ({ query }: Context) => {
  const [root, ignored] = [asId(query.root), asId(query.ignore)]
  return and(
    matches([accounts.code, accounts.name], query.search),
    query.is_branch === undefined ? undefined : eq(accounts.is_branch, isTruthy(query.is_branch)),
    root ? sql`${accounts.id} in ${within(root)}` : undefined,
    ignored ? sql`${accounts.id} not in ${within(ignored)}` : undefined,
  )
}

/** If somebody types a code, he means the accounts that begin with it. */
const search = async (context: Context) => {
  const typed = typeof context.query.search === 'string' ? context.query.search.trim() : ''
  if (/\p{L}{2}/u.test(typed)) await openSearchedAccounts(context, typed)
  const rows = await context.db
    .select()
    .from(accounts)
    .where(searched(context))
    .orderBy(
      sql`starts_with(${accounts.code}, ${typed}) desc`,
      sql`${accounts.targetable_id} is not null`,
      accounts.code,
    )
    .limit(mostFound)
  return { data: await foundAccount.complete(context, rows) }
}

const list = async (context: Context) => {
  const { db } = context
  const [where, page] = [searched(context), paging(context)]
  const rows = await db
    .select()
    .from(accounts)
    .where(where)
    .orderBy(accounts.code)
    .limit(page.per_page)
    .offset(page.offset)
  return paged(await chartAccount.complete(context, rows), await db.$count(accounts, where), page)
}

/**
 * Leaves out accounts of other branches. An account on which this branch has booked stays, because the balance above
 * includes it.
 */
const level = async (context: Context) => {
  const own = inWorkingBranch(context, accounts.branch_id)
  const booked = sql`exists (select from ${journalLines} where ${journalLines.account_id} = accounts.id
    and ${inWorkingBranch(context, journalLines.branch_id)})`
  const shown = own && sql`(${isNull(accounts.branch_id)} or ${own} or ${booked})`
  const where = and(childrenOf(accounts.parent_id, context.params.id), shown)
  return { data: await chartAccount.select(context, where, [sql`${accounts.code}`]) }
}

const generate = async (context: Context) => {
  const [type, id] = [context.body.type, asId(context.body.id)]
  if (typeof type !== 'string' || !id || !ownsAccounts(type)) throw notFound()
  await visibleRecord(context, type, id)
  const [account] = await accountRecord.complete(context, [await accountOf(context, { type, id })])
  return done(context, 'created', account)
}

const refuseSystemAccount = (account: Partial<AccountRow>) => {
  if (account.system_account) throw new Refusal(409, texts.system_account)
}

type Values = Partial<AccountRow>

const parentOf = async ({ db }: Context, { parent_id }: Values) =>
  parent_id ? (await db.select().from(accounts).where(eq(accounts.id, parent_id))).at(0) : undefined

const complete = async (context: Context, values: Values, before?: Values) => {
  await holdBooks(context)
  if (before) for (const fixed of ['is_branch', 'branch_id'] as const) delete values[fixed]
  else {
    if (!values.is_branch) values.branch_id = null
    const { code } = context.body
    values.code = String(code ?? '').trim() || (await nextAccountCode(context, await parentOf(context, values)))
  }
}

const check = async (context: Context, values: Values, before?: Values): Promise<FieldErrors | void> => {
  const { db, body } = context
  const parent = await parentOf(context, values)
  if (parent?.is_branch) return { parent_id: texts.parent_is_leaf }
  if (before) {
    refuseSystemAccount(before)
    const under =
      parent && (await db.$count(accounts, and(eq(accounts.id, parent.id), sql`id in ${within(before.id!)}`)))
    return under ? { parent_id: texts.own_descendant } : undefined
  }
  if (values.is_branch && !values.branch_id) return { branch_id: 'required' }
  const isText = typeof body.code !== 'object' || !body.code
  if (!isText || values.code!.length > 50) return { code: 'wrong' }
}

export default [
  get(path, list),
  get(`${path}/search`, search, { app: choosers }),
  get(`${path}/{id}`, level),
  post(`${path}/generate`, generate, { app: ['ga', 'general-finances', 'pms'] }),
  ...resource(path, chartAccount, {
    methods: ['create', 'update', 'delete'],
    fields: ['name', 'is_debtor', 'is_branch', 'parent_id', 'branch_id'],
    rights: { create: 'ga_modify_accounts_tree', update: 'ga_modify_accounts_tree', delete: 'ga_modify_accounts_tree' },
    complete,
    check,
    remove: async (context, account) => {
      const { db } = context
      await holdBooks(context)
      refuseSystemAccount(account)
      if ((await db.$count(accounts, eq(accounts.parent_id, account.id))) || (await hasLines(context, account.id)))
        throw new Refusal(409, texts.account_in_use)
      await db.delete(accounts).where(eq(accounts.id, account.id))
    },
  }),
]
