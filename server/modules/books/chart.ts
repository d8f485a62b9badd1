import { inArray, isNotNull } from 'drizzle-orm'
import { readOnce, type Context } from '../../core/context'
import { freeCodes } from './codes'
import { chart, type Role } from './roles'
import { accounts } from './tables'

const roles = Object.keys(chart) as Role[]
const codeOf = (role: Role) => chart[role][0]
const parentOf = (role: Role) => roles.findLast(other => other !== role && codeOf(role).startsWith(codeOf(other)))

/** Main accounts that have no accounts below them at first. */
const awaitingAccounts: Role[] = ['treasuries', 'banks', 'suppliers', 'longTermLiabilities', 'productionOverheads']
/** These reduce the total of the accounts around them. */
const contraAccounts: Role[] = ['depreciated', 'returns', 'discountGiven']

const accountOfRole = (role: Role) => {
  const [code, en, ar] = chart[role]
  return {
    role,
    code,
    name: { en, ar },
    is_debtor: /^[15]/.test(code) !== contraAccounts.includes(role),
    is_branch: !awaitingAccounts.includes(role) && !roles.some(other => parentOf(other) === role),
    system_account: true,
  }
}

/**
 * The ids of the standard accounts. Missing ones are made, level by level. If the company already uses a standard code
 * for its own account, the next free code is taken.
 */
export const standardAccounts = (context: Pick<Context, 'db'>) =>
  readOnce(context.db, 'standard accounts', () => completeChart(context))

const completeChart = async (context: Pick<Context, 'db'>) => {
  const { db } = context
  const columns = { role: accounts.role, id: accounts.id, code: accounts.code }
  const known = await db.select(columns).from(accounts).where(isNotNull(accounts.role))
  for (;;) {
    const ids = Object.fromEntries(known.map(({ role, id }) => [role, id])) as Record<Role, number>
    const next = roles.filter(role => !ids[role] && (!parentOf(role) || ids[parentOf(role)!]))
    if (!next.length) return ids
    const used = await db
      .select({ code: accounts.code })
      .from(accounts)
      .where(inArray(accounts.code, next.map(codeOf)))
    const isUsed = (role: Role) => used.some(({ code }) => code === codeOf(role))
    const add = async (rows: (typeof accounts.$inferInsert)[]) =>
      rows.length && known.push(...(await db.insert(accounts).values(rows).returning(columns)))
    const rowOf = (role: Role) => ({ ...accountOfRole(role), parent_id: ids[parentOf(role)!] })
    await add(next.filter(role => !isUsed(role)).map(rowOf))
    for (const role of next.filter(isUsed)) {
      const [code] = await freeCodes(
        context,
        1,
        known.find(account => account.role === parentOf(role)),
      )
      await add([{ ...rowOf(role), code }])
    }
  }
}
