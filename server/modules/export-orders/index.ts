/*
 * Lets administrators order an export of records, list their orders and delete them, and answers
 * the finished file. Creating an order starts the background task, which reads and writes in
 * steps. Once the order is completed, each reading of it carries a sealed link, and download
 * relies on that ticket alone to find the file.
 */
import { eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import { record, type RecordFrom } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { seal, unseal } from '../../core/sealed'
import { answerFile, newSlug, removeFiles } from '../files/disk'
import { exportOrders } from './tables'
import { beginExport } from './work'

type Row = typeof exportOrders.$inferSelect

/** The encrypted content of a download link. The link opens in a new tab, which sends no login. */
interface Ticket {
  export_order: number
  tenant_id: number
  slug: string
  until: number
}

const linkLasts = 30 * 60_000

const linkOf = ({ id, tenant_id, slug }: Row) => {
  const ticket: Ticket = { export_order: id, tenant_id, slug, until: Date.now() + linkLasts }
  // Plain base64 can contain a slash or a plus sign, which would break the path, so the ticket is
  // turned into base64url.
  return `/tenancy/central/files/exports/${Buffer.from(seal(ticket), 'base64').toString('base64url')}`
}

/**
 * Each reading makes a new link, so its 30 minutes count from then and not from the end of the
 * export.
 */
const orderRecord = record(exportOrders, {
  link: (_, rows: Row[]) => rows.map(row => (row.status === 'completed' ? linkOf(row) : null)),
})

export type ExportOrder = RecordFrom<typeof orderRecord>

const download = (context: Context) => {
  const ticket = unseal(context.params.ticket) as Ticket | null
  if (!ticket?.export_order || ticket.until < Date.now()) throw new Refusal(403, 'link_expired')
  const mime_type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
  // The size of 0 has no effect, since answerFile takes the size from the disk.
  return answerFile(context, {
    ...ticket,
    detail: { file_name: `export-${ticket.export_order}.xlsx`, mime_type, size: 0 },
  })
}

const endpoints = [
  ...resource('modules/common/core/export-orders', orderRecord, {
    methods: ['list', 'create', 'delete'],
    fields: ['model'],
    member: 'member_id',
    rights: { view: 'admin', create: 'admin', delete: 'admin' },
    // The slug is fixed when the order is created, so every try at writing goes to the same place.
    complete: ({ member }, values) => Object.assign(values, { member_id: member!.id, slug: newSlug() }),
    saved: (context, { id }) => beginExport(context, { order: id, after: 0, writings: 0 }),
    async remove({ db, tenant, afterCommit }, { id, slug }) {
      await db.delete(exportOrders).where(eq(exportOrders.id, id))
      // If the transaction fails, the order is still there, and so is its file.
      afterCommit(() => removeFiles(tenant.id, [slug]))
    },
  }),
  get('files/exports/{ticket}', download, { central: true }),
]

export default defineApp({ endpoints })
