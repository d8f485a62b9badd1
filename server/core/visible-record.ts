import { and, eq, type SQL } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { tables } from './columns'
import type { Context } from './context'
import { refusalOf, type Endpoint } from './endpoint'
import { asId } from './query'
import { notFound } from './refusal'

interface View {
  table: PgTable
  endpoint: Endpoint
  scope(context: Context): Promise<SQL | undefined>
}

/** The endpoints that show single records, by class name. */
const views = new Map<string, View[]>()

export const showsRecords = (view: View) => {
  const model = tables.get(view.table)?.model
  if (model) views.set(model, [...(views.get(model) ?? []), view])
}

/**
 * The record that something hangs on, as a comment or a timer: by its class name and id, if the caller could open it
 * through a resource too. With `hold`, whoever else holds it waits until this transaction has ended.
 */
export const visibleRecord = async (context: Context, model: unknown, given: unknown, { hold = false } = {}) => {
  const id = asId(given)
  for (const { table, endpoint, scope } of (id && views.get(String(model))) || []) {
    if (refusalOf(context, endpoint)) continue
    // What narrows the list that is asked for has no say about this record.
    const seen = await scope({ ...context, query: {}, params: {} })
    const query = context.db
      .select()
      .from(table)
      .where(and(eq((table as any).id, id), seen))
    const [row] = await (hold ? query.for('update') : query)
    if (row) return row as Record<string, any>
  }
  throw notFound()
}
