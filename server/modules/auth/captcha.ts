/*
 * Decides whether a visitor has solved a captcha, either by asking the service behind
 * CAPTCHA_VERIFY_URL or, without that setting, by taking a code that solveCaptcha issued.
 */
import { transaction, type Context } from '../../core/context'
import { invalid } from '../../core/refusal'
import { serverSettings } from '../../settings'
import { issueCode, takeCode } from './codes'

const askOutside = async ({ address, body }: Context) => {
  const { CAPTCHA_VERIFY_URL: host, CAPTCHA_SECRET: secret } = serverSettings
  const question = new URLSearchParams({ secret, response: String(body.recaptcha ?? ''), remoteip: address })
  const answer = await fetch(host, { method: 'POST', body: question, signal: AbortSignal.timeout(10_000) })
  return ((await answer.json()) as { success?: boolean }).success === true
}

export const solveCaptcha = async (context: Context) => ({ token: await issueCode(context, 'captcha') })

export const requireCaptcha = async (context: Context) => {
  // An unreachable service, a timeout after ten seconds and an unreadable answer all count as
  // unsolved. The own code is taken in a separate transaction, so it stays used up even if the
  // request fails later.
  const solved = serverSettings.CAPTCHA_VERIFY_URL
    ? await askOutside(context).catch(() => false)
    : await transaction(context, inside => takeCode(inside, 'captcha', context.body.recaptcha))
  if (!solved) throw invalid({ recaptcha: 'captcha_wrong' }, 'captcha_wrong')
}

/** Browsers send a solved captcha with every login. The phone app has none. */
export const checkCaptcha = async (context: Context) => {
  if (context.header('mobile-session') !== 'true') await requireCaptcha(context)
}
