import { modelClass } from '@contract/models'
import { and, eq, gt, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { invoices } from '../invoices/tables'
import { charges, firstFree } from './contract-invoices'

// Only for data from before 2026-12-30: invoices of contracts did not say which months they charge.

/** An invoice was made for the first months that nobody had charged then, also if an earlier invoice has come back since. */
export const placeOlderPeriods = async ({ db }: Context) => {
  const { id, targetable_id: contract, targetable_type, service_months: months, created_at: made } = invoices
  const returnedAt = sql`(select max(back.created_at) from ${invoices} back
    where back.reference_id = ${id} and not back.is_draft and not back.is_canceled)`
  const gone = sql<Date | null>`case when ${invoices.is_canceled} then ${invoices.updated_at}
    when not ${charges} then ${returnedAt} end`.mapWith(made)
  const older = await db
    .select({ id, contract, months, made, gone })
    .from(invoices)
    .where(and(eq(targetable_type, modelClass.afsServiceContract), eq(invoices.type, 'invoices'), gt(months, 0)))
    .orderBy(id)
  const placed = new Map<number | null, { from: number; until: number; gone: Date | null }[]>()
  const rows = older.map(({ id, contract, months, made, gone }) => {
    const periods = placed.get(contract) ?? []
    const from = firstFree(
      periods.filter(period => !period.gone || period.gone > made),
      months,
    )
    placed.set(contract, [...periods, { from, until: from + months, gone }])
    return { id, from }
  })
  await db.execute(sql`
    update ${invoices} set service_from = placed."from"
    from jsonb_to_recordset(${JSON.stringify(rows)}::text::jsonb) placed (id int, "from" int) where placed.id = ${id}`)
}
