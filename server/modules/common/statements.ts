/*
 * Passes report requests on to an outside service and returns its JSON. The three routes differ in
 * the report they name, and one also fixes the account number. Missing settings give a 409, and a
 * failed call gives a 502.
 */
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { asList } from '../../core/query'
import { Refusal } from '../../core/refusal'
import { serverSettings } from '../../settings'
import { texts } from './texts'

/**
 * Arrays become repeated names with brackets: `{ ids: [1, 2], page: 3 }` gives ids[]=1, ids[]=2
 * and page=3.
 */
const query = (given: Record<string, unknown>) =>
  new URLSearchParams(
    Object.entries(given).flatMap(([name, value]) =>
      Array.isArray(value) ? asList(value).map(entry => [`${name}[]`, String(entry)]) : [[name, String(value)]],
    ),
  )

/** Reads customer accounts from a partner's system. Its secret never leaves this server. */
const statement =
  (report: string, fixed: () => Record<string, string> = () => ({})) =>
  async (context: Context) => {
    const { STATEMENTS_HOST: host, STATEMENTS_SECRET: client_secret } = serverSettings
    if (!host || !client_secret) throw new Refusal(409, 'not_set_up')
    const address = new URL(`/public/api/${report}`, host)
    // The fixed values are spread last, so a caller who sends `accountNumber` himself cannot
    // replace the one from the settings.
    address.search = query({ ...context.query, ...fixed() }).toString()
    try {
      const answer = await fetch(address, {
        headers: { client_secret, accept: 'application/json' },
        // After a redirect, another host would get the secret.
        redirect: 'error',
        signal: AbortSignal.timeout(20_000),
      })
      // The `await` matters: without it, an unreadable JSON body would reject outside this `try`
      // and miss the 502 below.
      if (answer.ok) return await answer.json()
      console.error(`The partner's ${report} answered ${answer.status}`)
    } catch (error) {
      console.error(`The partner's ${report} failed`, error)
    }
    throw new Refusal(502, texts.partner_failed)
  }

const at = 'modules/common/resources/statements'
const outside = { ownTransactions: true }

export default [
  get(
    `${at}/customer-account`,
    statement('customerAccount', () => ({ accountNumber: serverSettings.STATEMENTS_ACCOUNT })),
    outside,
  ),
  get(`${at}/customer-kinds`, statement('customerKinds'), outside),
  get(`${at}/customer-kind-details`, statement('customerKindDetails'), outside),
]
