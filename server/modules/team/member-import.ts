/*
 * Turns spreadsheet rows into members. The reader marks addresses that repeat within the sheet,
 * then each row finds or creates a user account and goes through `enterMember`, which also
 * restores former members.
 */
import { and, eq, isNull } from 'drizzle-orm'
import { repeats, savingEach, spreadsheetImport } from '../../core/import'
import { invalid } from '../../core/refusal'
import { portal } from '../auth/portal'
import { users } from '../auth/tables'
import { userChanges } from '../common/users'
import { enterMember } from './staff'
import { members } from './tables'

const accountFields = ['first_name', 'last_name', 'email', 'phone_number'] as const

/** Creates a user and a member from each row and invites them all. Who has left comes back with his old record. */
export default [
  spreadsheetImport('modules/team/members/import', {
    can: 'team_create_other_members',
    required: [...accountFields, 'job_title'],
    async reader() {
      const standsAbove = repeats()
      return (cells, wrong) => {
        if (cells.email && standsAbove(cells.email)) wrong.email = 'only_once'
        return cells
      }
    },
    into: savingEach(async (context, { job_title, ...account }: Record<string, string>) => {
      const { db } = context
      const [known] = await db.select().from(users).where(eq(users.email, account.email.toLowerCase()))
      // A known account stops the row only if it belongs to a current member or to a customer.
      // Deleted members are not counted, which lets a former colleague through.
      const isTaken =
        known &&
        ((await db.$count(members, and(eq(members.user_id, known.id), isNull(members.deleted_at)))) ||
          (await portal().customerOf(context, known.id)))
      if (isTaken) throw invalid({ email: 'taken' })
      // A known user keeps his stored name and phone number. Those in the row are used only for a
      // new account.
      const { id } = known ?? (await userChanges.create(context, account))
      await enterMember(context, { user_id: id, title: job_title })
    }),
  }),
]
