import { eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import { transaction, type Context } from '../../core/context'
import { hashPassword, passwordMatches } from '../../core/passwords'
import { invalid } from '../../core/refusal'
import { countAttempt, forgetAttempts, limitsOf } from '../auth/attempts'
import { checkNewPassword } from '../auth/password'
import { storePassword } from '../auth/sessions'
import { users } from '../auth/tables'

/** Counts every attempt, so that somebody at an open session cannot guess the password. */
export const changePassword = async (context: Context) => {
  const { oldPassword, newPassword } = context.body
  const { id, email } = context.user!
  const wanted = await checkNewPassword(newPassword, 'new_password')
  if (typeof oldPassword !== 'string' || !oldPassword) throw invalid({ current_password: 'required' })

  const subject = `password of ${id}`
  await countAttempt(context, subject, await limitsOf(context, email))
  const [user] = await transaction(context, ({ db }) => db.select().from(users).where(eq(users.id, id)))
  if (!(await passwordMatches(oldPassword, user.password, { from: email })))
    throw invalid({ current_password: 'wrong' })

  const hash = await hashPassword(wanted)
  await transaction(context, async inner => {
    await storePassword(inner, id, hash)
    await forgetAttempts(inner, subject)
  })
  return done(context, 'updated')
}
