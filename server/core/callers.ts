import { inBackground, type Company, type Context } from './context'
import { companyTimeZone } from './dates'
import { provided } from './provided'
import type { ServerText } from './texts'

export const callers = provided<{
  /** Finds out who sends a request, and adds that to its context. */
  identify(context: Context): Promise<unknown>
  /**
   * Makes this user the caller; or answers why he may not log in. `anywhere` is for questions about him, which do not
   * depend on the address from which he may work.
   */
  actAs(context: Context, user_id: number, options?: { anywhere?: boolean }): Promise<ServerText | undefined>
  ownerUserId(context: Context): Promise<number | undefined>
}>('who is calling')

/** A transaction that no request has started. It runs as the company's owner and by the company's clock. */
export const asOwner = <T>(company: Company, work: (context: Context) => Promise<T>) =>
  inBackground(company, async context => {
    const owner = await callers().ownerUserId(context)
    if (!owner || (await callers().actAs(context, owner)))
      throw new Error(`The company "${company.tenant.subdomain}" has no active owner`)
    context.timeZone = await companyTimeZone()(context)
    return work(context)
  })
