import { inArray } from 'drizzle-orm'
import { done } from '../../core/answers'
import { transaction, type Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { readUploadedSheet, refuseRows, type SheetRow } from '../../core/sheets'
import { users } from '../auth/tables'
import { inviteMember } from './invitations'
import { members } from './tables'

const columns = ['first_name', 'last_name', 'email', 'phone_number', 'job_title'] as const
const accountFields = ['first_name', 'last_name', 'email', 'phone_number']

/** Makes an account and a member of each row and invites them all, or nobody when a row is wrong. */
const addMembers = async (context: Context, rows: SheetRow<(typeof columns)[number]>[]) => {
  const { db } = context
  const wrong: { number: number; errors: FieldErrors }[] = []
  const read: { account: typeof users.$inferInsert; title: string }[] = []
  for (const { number, values } of rows)
    try {
      const account = (await readInput(context, users, accountFields, values)) as typeof users.$inferInsert
      if (read.some(({ account: { email } }) => email === account.email))
        wrong.push({ number, errors: { email: 'only_once' } })
      read.push({ account, title: values.job_title })
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure
      wrong.push({ number, errors: failure.errors ?? {} })
    }
  const emails = read.map(({ account }) => account.email)
  const taken = emails.length
    ? await db.select({ email: users.email }).from(users).where(inArray(users.email, emails))
    : []
  for (const { number, values } of rows)
    if (taken.some(({ email }) => email === values.email.toLowerCase()))
      wrong.push({ number, errors: { email: 'taken' } })
  refuseRows(
    context,
    wrong.sort((one, other) => one.number - other.number),
  )

  const accounts = await db
    .insert(users)
    .values(read.map(({ account }) => account))
    .returning()
  const titles = new Map(read.map(({ account, title }) => [account.email, title]))
  const added = await db
    .insert(members)
    .values(accounts.map(({ id, email }) => ({ user_id: id, title: titles.get(email) || null })))
    .returning()
  for (const member of added) await inviteMember(context, member)
  return done(context, 'created')
}

const importMembers = async (context: Context) => {
  const rows = await readUploadedSheet(context, columns)
  return transaction(context, inside => addMembers(inside, rows))
}

export default [
  post('modules/team/members/import', importMembers, {
    can: 'team_create_other_members',
    ownTransactions: true,
    largestBody: 10 * 2 ** 20,
  }),
]
