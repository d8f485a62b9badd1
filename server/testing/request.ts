import type { Context } from '../core/context'
import type { newCompany } from './company'

/** Runs what an endpoint of this company would do: in its transaction, and then what follows the storing. */
export const inRequest = async <T>(
  { database, tenant }: Pick<Awaited<ReturnType<typeof newCompany>>, 'database' | 'tenant'>,
  work: (context: Context) => Promise<T>,
) => {
  const later: (() => unknown)[] = []
  const given: Partial<Context> = {
    database,
    tenant,
    locale: 'en',
    body: {},
    afterCommit: next => void later.push(next),
  }
  const result = await database.tenant(tenant.id, db => work({ ...given, db } as Context))
  for (const next of later) await next()
  return result
}
