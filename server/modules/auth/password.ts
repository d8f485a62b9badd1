import { and, eq } from 'drizzle-orm'
import { setTimeout as wait } from 'node:timers/promises'
import { transaction, type Context } from '../../core/context'
import { readInput } from '../../core/input'
import { hashPassword, isCommon } from '../../core/passwords'
import { invalid, Refusal } from '../../core/refusal'
import { tenantAddress } from '../../settings'
import { acceptInvitation } from '../team/invitations'
import { countAttempt, limitsOf } from './attempts'
import { checkCaptcha } from './captcha'
import { countCodes, issueCode, takeCode } from './codes'
import { sendSecret } from './mails'
import { storePassword } from './sessions'
import { users } from './tables'
import { newToken } from './tokens'

/** Anybody can ask for links to somebody else, who needs no more than these. */
const mostLinks = 5

const sendResetLink = async (context: Context, email: string) => {
  const [user] = await context.db
    .select()
    .from(users)
    .where(and(eq(users.email, email), eq(users.active, true)))
    .for('update')
  if (!user || (await countCodes(context, 'password', user.id)) >= mostLinks) return
  const token = newToken()
  // Only a proven address goes into the mail. Otherwise anybody could ask for somebody else's new password and let the
  // link lead to a server of his own.
  const { tenant, provenOrigin: origin } = context
  const link = tenantAddress({ tenant, origin }, `/auth/password-reset/${token}`)
  const outbox_id = await sendSecret(context, user, 'password', link)
  await issueCode(context, 'password', user.id, token, { outbox_id })
}

/** Neither the answer nor its time reveals whether a user has this address. */
export const restorePassword = async (context: Context) => {
  const { email } = (await readInput(context, users, ['email'], context.body)) as { email: string }
  await checkCaptcha(context)
  await countAttempt(context, `password ${email}`, await limitsOf(context, email))
  await Promise.all([wait(300), transaction(context, inside => sendResetLink(inside, email))])
}

export const checkNewPassword = async (password: unknown, field: string): Promise<string> => {
  if (typeof password !== 'string' || !password) throw invalid({ [field]: 'required' })
  if (password.length < 8) throw invalid({ [field]: 'too_short' })
  if (await isCommon(password)) throw invalid({ [field]: 'too_common' })
  return password
}

export const resetPassword = async (context: Context) => {
  const password = await checkNewPassword(context.body.password, 'password')
  await checkCaptcha(context)
  const { token } = context.body
  const code = await transaction(
    context,
    async inside => (await takeCode(inside, 'password', token)) ?? takeCode(inside, 'invitation', token),
  )
  if (!code?.user_id) throw new Refusal(422, 'link_expired')
  const hash = await hashPassword(password)
  await transaction(context, async inside => {
    await storePassword(inside, code.user_id!, hash)
    await acceptInvitation(inside, code.user_id!)
  })
}
