/*
 * Exports customers to a spreadsheet in small steps, so that no single step has to read them all.
 * Each step of beginExport reads one part into exportParts and returns its progress for the next.
 * When nothing is left to read, the parts are put together into one file. A later step finds that
 * file, marks the order as completed and deletes the parts.
 */
import { and, eq, gt } from 'drizzle-orm'
import { existsSync } from 'node:fs'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Context } from '../../core/context'
import { fileOf } from '../../core/export'
import { Refusal } from '../../core/refusal'
import { backgroundTask } from '../../core/tasks'
import { customerRecord, customerSheet, ownCustomers } from '../customers'
import { customers } from '../customers/tables'
import { placeOf } from '../files/disk'
import { exportOrders, exportParts } from './tables'

interface Progress {
  order: number
  /** The id of the last record that has been read. */
  after: number
  /** How many times writing the file has been tried. */
  writings: number
}

const recordsInStep = 500
const mostWritings = 3

/** Returns the id of the last record that it has read; undefined if none is left. */
const readPart = async (context: Context, { order, after }: Progress) => {
  const { db } = context
  const rows = await db
    .select()
    .from(customers)
    .where(and(gt(customers.id, after), ownCustomers(context, 'view')))
    .orderBy(customers.id)
    .limit(recordsInStep)
  // With 1200 customers, the steps read 500, 500 and 200, and the fourth comes here.
  if (!rows.length) return
  const columns = await customerSheet(context)
  const records = await customerRecord.complete(context, rows)
  await db.insert(exportParts).values({
    order_id: order,
    rows: records.map(customer =>
      Object.fromEntries(columns.map(({ key, value }) => [key, value(customer) ?? undefined])),
    ),
  })
  // The rows are ordered by id, so the last one is where the next step goes on.
  return rows.at(-1)!.id
}

/** Writes the file after the transaction has ended. The file gets its name only when it is complete. */
const writeLater = async (context: Context, order: number, place: string) => {
  // The parts are loaded here, while the transaction is still open, because the callback below
  // runs after it.
  const { db, locale, timeZone } = context
  const columns = await customerSheet(context)
  const parts = await db.select().from(exportParts).where(eq(exportParts.order_id, order)).orderBy(exportParts.id)
  context.afterCommit(async () => {
    const heads = [columns.map(({ label }) => label[locale])]
    // Values are picked by key in the order of the columns, so a value that was empty when read
    // leaves its cell empty and does not shift the others.
    const rows = parts.flatMap(part => part.rows.map(row => columns.map(({ key }) => row[key])))
    const bytes = await fileOf({ heads, rows, rtl: locale === 'ar', timeZone, decimals: () => undefined })
    await mkdir(dirname(place), { recursive: true })
    await writeFile(`${place}.part`, bytes)
    // Renaming puts the complete file in place at once, so the existsSync in step cannot take a
    // half-written file for a finished one.
    await rename(`${place}.part`, place)
  })
}

const finish = async ({ db }: Context, order: number, status: 'completed' | 'failed') => {
  await db.delete(exportParts).where(eq(exportParts.order_id, order))
  await db.update(exportOrders).set({ status }).where(eq(exportOrders.id, order))
}

export const beginExport = backgroundTask<Progress>('export order', {
  async step(context, progress) {
    const [order] = await context.db.select().from(exportOrders).where(eq(exportOrders.id, progress.order))
    // The order has been deleted in the meantime, so the task ends.
    if (!order) return
    // Once writing has begun, nothing more is read, and each further try uses the same parts.
    const after = progress.writings ? undefined : await readPart(context, progress)
    if (after) return { ...progress, after }

    const place = placeOf(order.tenant_id, order.slug)
    if (existsSync(place)) return finish(context, order.id, 'completed')
    // Three tries have been made and there is still no file.
    if (progress.writings === mostWritings) throw new Refusal(503, 'failed')
    await writeLater(context, order.id, place)
    // The file is written only after this step commits, so it is the next step that sees whether
    // it worked.
    return { ...progress, writings: progress.writings + 1 }
  },
  givenUp: (context, { order }) => finish(context, order, 'failed'),
})
