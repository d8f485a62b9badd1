/*
 * Keeps the tokens of outside services encrypted, and lets a browser window without a session mark
 * a company as signed in. Tokens are sealed before they are stored and unsealed on reading. For
 * the sign-in, the caller gets an address with a sealed state. The window shows a page there, and
 * posting its form to the same address unseals the state and writes the flag into that tenant's
 * settings.
 */
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { seal, unseal } from '../../core/sealed'
import { publicAddress, serverSettings } from '../../settings'
import { settings, thirdPartyTokens } from './tables'

/** The file picker for the company's drive runs in the browser of every member, so members may read its token. */
const forMembers = ['google_oauth']

/**
 * Gives `undefined` when no row exists, but `null` when a stored token cannot be unsealed.
 * `thirdPartyToken` keeps the two apart: the first becomes `null`, the second `{ token: null }`.
 */
export const storedToken = async ({ db }: Context, name: string) => {
  const [found] = await db.select().from(thirdPartyTokens).where(eq(thirdPartyTokens.name, name))
  return found && (unseal(found.token) as string | null)
}

export const thirdPartyToken = async (context: Context) => {
  const { name } = context.params
  // Comes before the lookup, so the refusal does not tell whether a token exists.
  if (!context.member?.is_owner && !forMembers.includes(name)) throw forbidden()
  const token = await storedToken(context, name)
  return token === undefined ? null : { token }
}

/** Stores the token of a sign-in that took place in the browser. */
export const storeThirdPartyToken = async ({ db, params, body }: Context) => {
  if (!['facebook', 'whatsapp'].includes(params.provider)) throw notFound()
  if (typeof body.access_token !== 'string' || !body.access_token) throw invalid({ access_token: 'required' })
  // Sealed once, so that the insert and the update on conflict write the same text.
  const token = seal(body.access_token)
  await db
    .insert(thirdPartyTokens)
    .values({ name: `${params.provider}_oauth`, token })
    .onConflictDoUpdate({
      target: [thirdPartyTokens.tenant_id, thirdPartyTokens.name],
      set: { token, updated_at: new Date() },
    })
}

export const signInPath = 'third-party/google'

const minutes = 10

/** The sign-in window has no session. So its address contains, in encrypted form, for whom it was opened. */
export const thirdPartyAddress = ({ params, locale, tenant, origin }: Context) => {
  if (params.provider !== 'google') throw notFound()
  // The deadline lies 10 * 60,000 = 600,000 milliseconds ahead and travels inside the state, so
  // nothing has to be stored for an open window.
  const state = seal({ tenant: tenant.id, until: Date.now() + minutes * 60_000 })
  return publicAddress(`/tenancy/central/${signInPath}?${new URLSearchParams({ locale, state })}`, origin)
}

const texts = {
  en: {
    title: 'Sign-in with Google',
    off: 'This server is not connected to Google. You can close this window.',
    offer: 'This server is not connected to Google. This page stands in for the sign-in, to try things out.',
    button: 'Continue without Google',
    expired: 'This sign-in has expired. Please close this window and begin again.',
    completed: 'Done. You can close this window.',
  },
  ar: {
    title: 'تسجيل الدخول باستخدام Google',
    off: 'هذا الخادم غير متصل بـ Google. يمكنك إغلاق هذه النافذة.',
    offer: 'هذا الخادم غير متصل بـ Google. تحل هذه الصفحة محل تسجيل الدخول لغرض التجربة.',
    button: 'المتابعة بدون Google',
    expired: 'انتهت صلاحية تسجيل الدخول هذا. يرجى إغلاق النافذة والبدء من جديد.',
    completed: 'تم. يمكنك إغلاق هذه النافذة.',
  },
}

/**
 * Any locale but `ar` gives English, so the query value itself never reaches the HTML. `more` is
 * inserted without escaping and must be finished markup.
 */
const page = ({ query }: Context, text: keyof typeof texts.en, more = '') => {
  const language = query.locale === 'ar' ? 'ar' : 'en'
  const { title, [text]: line } = texts[language]
  const content = `<!doctype html><html lang="${language}" dir="${language === 'ar' ? 'rtl' : 'ltr'}">
<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body { font: 16px/1.6 system-ui, sans-serif; padding: 1.5rem; color: #1b2b36 }
h1 { font-size: 1.375rem } button { font: inherit; padding: .5rem 1rem; color: #fff; background: #0f5b82; border: 0;
border-radius: 6px; cursor: pointer }</style>
<body><h1>${title}</h1><p>${line}</p>${more}`
  return new Response(content, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}

/** The page in the sign-in window while the suite is not registered with the provider. */
export const signInPage = (context: Context) => {
  if (!serverSettings.SIGN_IN_STAND_IN) return page(context, 'off')
  const { button } = texts[context.query.locale === 'ar' ? 'ar' : 'en']
  // A form without an action is sent to the address of its page, including the state.
  return page(context, 'offer', `<form method="post"><button>${button}</button></form>`)
}

export const completeSignIn = async (context: Context) => {
  // Checked here as well, because a post can arrive without the page having been shown.
  if (!serverSettings.SIGN_IN_STAND_IN) return page(context, 'off')
  const state = unseal(String(context.query.state)) as { tenant: number; until: number } | null
  // The negated comparison also treats a state without `until` as expired, because `undefined > n`
  // is false.
  if (!state || !(state.until > Date.now())) return page(context, 'expired')
  const authed = { group: 'third_party', key: 'google_oauth_authed', value: true }
  // The request carries no session, so the tenant comes from the state. A second completion meets
  // the existing row and updates it.
  await context.database.tenant(state.tenant, db =>
    db
      .insert(settings)
      .values(authed)
      .onConflictDoUpdate({
        target: [settings.tenant_id, settings.group, settings.key],
        set: { value: true, updated_at: new Date() },
      }),
  )
  return page(context, 'completed', '<script>close()</script>')
}
