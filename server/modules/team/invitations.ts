import { and, eq, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { tenantAddress } from '../../settings'
import { issueCode } from '../auth/codes'
import { sendSecret } from '../auth/mails'
import { users } from '../auth/tables'
import { members } from './tables'

type Member = typeof members.$inferSelect

/** Sends an invitation to a member who has not logged in yet, and again if his address has changed. */
export const inviteMember = async (context: Context, member: Member) => {
  if (member.accepted_invite_at) return
  const { db } = context
  const [user] = await db.select().from(users).where(eq(users.id, member.user_id))
  if (user.email === member.invite_email) return
  const token = await issueCode(context, 'invitation', user.id)
  await sendSecret(context, user, 'invitation', tenantAddress(context, `/auth/password-reset/${token}`))
  await db.update(members).set({ invite_email: user.email }).where(eq(members.id, member.id))
  member.invite_email = user.email
}

/** Choosing a password or logging in accepts the invitation. */
export const acceptInvitation = ({ db }: Context, user_id: number) =>
  db
    .update(members)
    .set({ accepted_invite_at: new Date() })
    .where(and(eq(members.user_id, user_id), isNull(members.accepted_invite_at)))
