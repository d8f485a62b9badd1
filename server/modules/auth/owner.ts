import { eq } from 'drizzle-orm'
import { inBackground, type Context } from '../../core/context'
import { members } from '../team/tables'
import { actAs } from './identify'

/** A transaction that no request asks for, in the name of the company's owner. */
export const asOwner = <T>(company: Pick<Context, 'database' | 'tenant'>, work: (context: Context) => Promise<T>) =>
  inBackground(company, async context => {
    const [owner] = await context.db.select().from(members).where(eq(members.is_owner, true)).orderBy(members.id)
    if (!owner || (await actAs(context, owner.user_id)))
      throw new Error(`The company "${company.tenant.subdomain}" has no active owner`)
    return work(context)
  })
