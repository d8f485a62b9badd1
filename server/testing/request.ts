import type { Context } from '../core/context'
import type { newCompany } from './company'

/** Runs what an endpoint of this company would do: in its transaction, and then what follows the storing. */
export const inRequest = async (
  { database, tenant }: Pick<Awaited<ReturnType<typeof newCompany>>, 'database' | 'tenant'>,
  work: (context: Context) => Promise<unknown>,
) => {
  const later: (() => unknown)[] = []
  const context = { database, tenant, locale: 'en', afterCommit: (next: () => unknown) => void later.push(next) }
  await database.tenant(tenant.id, db => work({ ...context, db } as Partial<Context> as Context))
  for (const next of later) await next()
}
