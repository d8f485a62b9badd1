/*
 * Takes a login from e-mail and password to a session token, with a mailed code in between unless
 * the settings turn that off. The password step returns the user's id while the code is awaited,
 * and the client sends this id back with the code. Both ways end in `enter`, which runs inside a
 * transaction. Attempts and codes are handled in earlier transactions, so a later refusal does not
 * undo them.
 */
import { eq } from 'drizzle-orm'
import { transaction, type Context } from '../../core/context'
import { readInput } from '../../core/input'
import { networkOf } from '../../core/network'
import { passwordMatches } from '../../core/passwords'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { settingValue } from '../settings/values'
import { acceptInvitation } from '../team/invitations'
import { countAttempt, forgetAttempts, limitsOf, ofGuesses, rememberAddress } from './attempts'
import { checkCaptcha } from './captcha'
import { issueLoginCode, takeLoginCode } from './codes'
import { actAs } from './identify'
import { logLogin } from './log'
import { sendSecret } from './mails'
import { startSession } from './sessions'
import { sessions, users } from './tables'

type User = typeof users.$inferSelect

/**
 * `actAs` comes first because it fills the context with the caller and answers a reason only if he
 * is refused. The key given to `forgetAttempts` must stay the same as the one that `login` counts
 * under.
 */
const enter = async (context: Context, user: User) => {
  const reason = await actAs(context, user.id)
  logLogin(context, user.email, reason ? 'Not admitted' : 'Logged in')
  if (reason) throw new Refusal(403, reason)
  await forgetAttempts(context, `login ${user.email}`)
  await rememberAddress(context, user.id)
  await acceptInvitation(context, user.id)
  return startSession(context, user.id)
}

/** Returns the session token, or the user's id if the second factor is still needed. */
export const login = async (context: Context) => {
  const { password } = context.body
  const errors: FieldErrors = typeof password === 'string' && password ? {} : { password: 'required' }
  const { email } = (await readInput(context, users, ['email'], context.body, { errors })) as { email: string }
  await checkCaptcha(context)
  const limits = await limitsOf(context, email)
  await countAttempt(context, `login ${email}`, limits)

  const [user] = await transaction(context, ({ db }) => db.select().from(users).where(eq(users.email, email)))
  // Compares the object itself, so `limitsOf` has to return `ofGuesses` and not a copy of it.
  const isStranger = limits === ofGuesses
  const from = `${email} ${networkOf(context)}`
  // An unknown e-mail goes through the same comparison and gets the same answer as a wrong
  // password. The code below uses `user` unchecked, so a missing hash must never match.
  if (!(await passwordMatches(password, user?.password, { from, isStranger }))) {
    logLogin(context, email, 'Wrong password')
    throw new Refusal(422, 'login_failed')
  }

  return transaction(context, async inside => {
    if (await settingValue(inside, 'security', 'two_fa_disabled')) return enter(inside, user)
    await sendSecret(inside, user, 'second_factor', await issueLoginCode(inside, user.id))
    logLogin(context, email, 'Code awaited')
    return user.id
  })
}

export const loginWithCode = async (context: Context) => {
  const id = Number(context.body.user_id)
  // There are three outcomes: true lets the user in, false is logged as a wrong code, and
  // undefined is refused without a log line. An id such as "abc" becomes NaN and skips the query.
  const isRight = Number.isInteger(id)
    ? await transaction(context, inside => takeLoginCode(inside, id, context.body.code))
    : undefined
  if (isRight === undefined) throw new Refusal(422, 'code_wrong')
  return transaction(context, async inside => {
    const [user] = await inside.db.select().from(users).where(eq(users.id, id))
    if (isRight) return enter(inside, user)
    logLogin(context, user.email, 'Wrong code')
    throw new Refusal(422, 'code_wrong')
  })
}

export const logout = async ({ db, session }: Context) => {
  if (session) await db.delete(sessions).where(eq(sessions.id, session.id))
}
