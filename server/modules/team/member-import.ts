import { repeats, spreadsheetImport } from '../../core/import'
import { readInput } from '../../core/input'
import { invalid } from '../../core/refusal'
import { insertAll } from '../../core/rows'
import { users } from '../auth/tables'
import { inviteMember } from './invitations'
import { members } from './tables'

const accountFields = ['first_name', 'last_name', 'email', 'phone_number'] as const

/** Creates a user and a member from each row and invites them all. */
export default [
  spreadsheetImport('modules/team/members/import', {
    can: 'team_create_other_members',
    required: [...accountFields, 'job_title'],
    async reader(context) {
      const taken = new Set((await context.db.select({ email: users.email }).from(users)).map(({ email }) => email))
      const standsAbove = repeats()
      return async cells => {
        const account = (await readInput(context, users, accountFields, cells)) as typeof users.$inferInsert
        if (taken.has(account.email)) throw invalid({ email: 'taken' })
        if (standsAbove(account.email)) throw invalid({ email: 'only_once' })
        return { account, title: cells.job_title || null }
      }
    },
    async store(context, read) {
      const accounts = await insertAll(
        context,
        users,
        read.map(({ account }) => account),
      )
      const added = accounts.map(({ id }, index) => ({ user_id: id, title: read[index].title }))
      for (const member of await insertAll(context, members, added)) await inviteMember(context, member)
    },
  }),
]
