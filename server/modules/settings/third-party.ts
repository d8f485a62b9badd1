import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { seal, unseal } from '../../core/sealed'
import { publicAddress } from '../../settings'
import { thirdPartyTokens } from './tables'

/** The picker of files on the company's drive runs in the browser of any member. */
const forMembers = ['google_oauth']

export const thirdPartyToken = async ({ db, member, params }: Context) => {
  if (!member?.is_owner && !forMembers.includes(params.name)) throw forbidden()
  const [found] = await db.select().from(thirdPartyTokens).where(eq(thirdPartyTokens.name, params.name))
  return found ? { token: unseal(found.token) } : null
}

/** Keeps the token of a sign-in that the browser itself has completed. */
export const storeThirdPartyToken = async ({ db, params, body }: Context) => {
  if (!['facebook', 'whatsapp'].includes(params.provider)) throw notFound()
  if (typeof body.access_token !== 'string' || !body.access_token) throw invalid({ access_token: 'required' })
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

export const thirdPartyAddress = ({ params, locale }: Context) => {
  if (params.provider !== 'google') throw notFound()
  return publicAddress(`/tenancy/central/${signInPath}?locale=${locale}`)
}

const notice = {
  en: ['Sign-in with Google', 'This server is not connected to Google yet. You can close this window.'],
  ar: ['تسجيل الدخول باستخدام Google', 'هذا الخادم غير متصل بـ Google بعد. يمكنك إغلاق هذه النافذة.'],
}

/** What the sign-in window shows as long as the suite is not registered with the provider. */
export const signInNotice = ({ query }: Context) => {
  const language = query.locale === 'ar' ? 'ar' : 'en'
  const [title, text] = notice[language]
  const page = `<!doctype html><html lang="${language}" dir="${language === 'ar' ? 'rtl' : 'ltr'}"><meta charset="utf-8">
<title>${title}</title><body style="font-family: sans-serif; padding: 2rem"><h1>${title}</h1><p>${text}</p></body></html>`
  return new Response(page, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
