import { and, asc, eq, inArray, or, sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { isDeepStrictEqual } from 'node:util'
import { among, kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Changes } from '../../core/events'
import { asIds } from '../../core/query'
import { dealt, idsOf, one, record, type Field, type RecordFrom } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { raiseCreated } from '../../core/rows'
import { defineTexts, filled } from '../../core/texts'
import { users } from '../auth/tables'
import { members } from '../team/tables'
import { seenFiles } from './access'
import { attachments, fileEntries, type StoredFile } from './tables'
import { isOneOf } from './types'

type Row = typeof fileEntries.$inferSelect

/**
 * An address that works in an image tag: whoever has it can open the file. Stored texts contain it, so it must never
 * change.
 */
const addressOf = ({ tenant_id, slug, detail }: Row) =>
  `/tenancy/central/files/${tenant_id}/${slug}/${encodeURIComponent(detail!.file_name)}`

const detail: Field<(StoredFile & { original_url: string }) | undefined> = (_, rows: Row[]) =>
  rows.map(row => (row.detail ? { ...row.detail, original_url: addressOf(row) } : undefined))

const uploader: Field<{ id: number; name: string } | null> = async ({ db }, rows: Row[]) => {
  const ids = [...new Set(rows.flatMap(({ member_id }) => member_id ?? []))]
  if (!ids.length) return rows.map(() => null)
  const found = await db
    .select({ id: members.id, name: sql<string>`trim(${users.first_name} || ' ' || ${users.last_name})` })
    .from(members)
    .innerJoin(users, eq(users.id, members.user_id))
    .where(inArray(members.id, ids))
  return rows.map(({ member_id }) => found.find(({ id }) => id === member_id) ?? null)
}

export const fileRecord = record(fileEntries, { detail, member: uploader })

export type FileEntry = RecordFrom<typeof fileRecord> & { collection?: string }

const storedFile = record(fileEntries, { detail })

export interface Picture {
  id: number
  preview: string
  type: string
}

/** The picture whose file a column refers to. */
export const picture =
  (column: string): Field<Picture | null> =>
  async (context, rows) =>
    (await one(column, () => storedFile)(context, rows)).map(file =>
      file?.detail ? { id: file.id, preview: file.detail.original_url, type: file.detail.mime_type } : null,
    )

/** A kind of record: its table, or a name if it has no table. */
export type Owner = PgTable | string

const typeOf = (owner: Owner) => (typeof owner === 'string' ? owner : kindOf(owner))

/** The links between files and these records. */
export const tiesOf = (owner: Owner, ids: number[]) =>
  and(eq(attachments.owner_type, typeOf(owner)), among(attachments.owner_id, ids))

/** The files attached to each record. Without a collection, the files of all roles. */
export const attachedFiles =
  (owner: Owner, collection?: string): Field<FileEntry[]> =>
  async (context, rows) => {
    const ids = rows.map(row => row.id as number)
    const ties = await context.db
      .select()
      .from(attachments)
      .where(
        and(
          eq(attachments.owner_type, typeOf(owner)),
          among(attachments.owner_id, ids),
          collection ? eq(attachments.collection, collection) : undefined,
        ),
      )
      .orderBy(asc(attachments.id))
    if (!ties.length) return rows.map(() => [])
    const files = await fileRecord.select(
      context,
      among(
        fileEntries.id,
        ties.map(tie => tie.file_id),
      ),
    )
    const byId = new Map(files.map(file => [file.id, file]))
    return dealt(
      rows,
      ties.map(tie => [
        tie.owner_id,
        { ...byId.get(tie.file_id)!, collection: tie.collection } as unknown as FileEntry,
      ]),
    )
  }

interface Uploads {
  /** The form field for which the files were uploaded. Without it, the caller must have uploaded them himself. */
  field?: string
  /** The file types that the form accepts. */
  kinds?: string[]
}

/**
 * The value of `waits_for` for uploads that belong to no field: it names the caller's login, or a visitor's browser.
 */
export const ownUploads = ({ user, header }: Context) =>
  user ? `login ${user.id}` : `visitor ${(header('client-browser') ?? '').slice(0, 64)}`

/** Takes those of these files that were uploaded for this record. From then on they are normal files of the company. */
const takeUploads = async (context: Context, ids: number[], { field = ownUploads(context), kinds }: Uploads) => {
  const taken = await context.db
    .update(fileEntries)
    .set({ waits_for: null })
    .where(and(among(fileEntries.id, ids), eq(fileEntries.waits_for, field)))
    .returning()
  if (kinds && !taken.every(({ detail }) => isOneOf(detail!.mime_type, kinds))) throw invalid({ files: 'file_type' })
  await raiseCreated(context, fileRecord, taken)
  return idsOf(taken)
}

/**
 * Makes these the record's files for one role. If nothing is sent, nothing changes. A file counts as missing if the
 * caller can neither see it nor has uploaded it for this. Returns what has changed.
 */
export const attachFiles = async (
  context: Context,
  owner: { type: Owner; id: number },
  files: unknown,
  collection = 'files',
  uploads: Uploads = {},
): Promise<Changes | void> => {
  if (files === undefined) return
  const ids = [...new Set(asIds(files))]
  const { db } = context
  const own = { owner_type: typeOf(owner.type), owner_id: owner.id, collection }
  const ofRecord = tiesOf(owner.type, [owner.id])
  if (ids.length) {
    const taken = await takeUploads(context, ids, uploads)
    const others = ids.filter(id => !taken.includes(id))
    const seen = uploads.field ? sql`false` : await seenFiles(context)
    const kept = inArray(fileEntries.id, db.select({ id: attachments.file_id }).from(attachments).where(ofRecord))
    const usable = and(among(fileEntries.id, others), eq(fileEntries.is_folder, false), seen && or(kept, seen))
    if ((await db.$count(fileEntries, usable)) < others.length) throw invalid({ files: 'missing_record' })
  }
  const former = await db
    .delete(attachments)
    .where(and(ofRecord, eq(attachments.collection, collection)))
    .returning()
  if (ids.length) await db.insert(attachments).values(ids.map(file_id => ({ ...own, file_id })))
  const before = former.map(({ file_id }) => file_id)
  if (!isDeepStrictEqual(before.toSorted(), ids.toSorted())) return { [collection]: [before, ids] } as Changes
}

const texts = defineTexts({
  too_many: ['At most {count} files can be attached', 'الحد الأقصى لعدد المرفقات: {count}'],
})

/** For the `check` of a record with a limited number of attachments. */
export const faultOfFileCount = (files: unknown, count: number): FieldErrors =>
  new Set(asIds(files)).size > count ? { files: filled(texts.too_many, { count }) } : {}
