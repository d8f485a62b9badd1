import type { SQL } from 'drizzle-orm'
import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ReadableStream } from 'node:stream/web'
import type { Context } from '../../core/context'
import { storeOnce } from '../../core/once'
import { rangeOf } from '../../core/range'
import { invalid, notFound } from '../../core/refusal'
import { SentFile } from '../../core/sent-file'
import { serverSettings } from '../../settings'
import { requireRoom } from './storage'
import { fileEntries, type StoredFile } from './tables'
import { isShownInline, typeOf } from './types'

type Entry = typeof fileEntries.$inferSelect
type NewEntry = Partial<typeof fileEntries.$inferInsert>

export const newSlug = () => randomBytes(20).toString('hex')

export const placeOf = (tenant: number, slug: string) => join(serverSettings.DATA_DIR, 'files', String(tenant), slug)

const plainName = (name: string) => {
  const allowed = name.replace(/[\\/\p{Cc}\p{Cs}]/gu, '_').replace(/^\.+/, '')
  return Array.from(allowed).slice(-100).join('') || 'file'
}

/** Encodes a file name for headers, where quotes and brackets have a special meaning. */
const encodeName = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)

interface ReceivedFile extends StoredFile {
  bytes: Uint8Array
}

/** An uploaded file. Its type is taken from its content. */
export const receive = async (file: unknown): Promise<ReceivedFile> => {
  if (!(file instanceof SentFile) || !file.bytes.length) throw invalid({ file: 'required' })
  const { bytes } = file
  const file_name = plainName(file.name)
  return { bytes, file_name, mime_type: typeOf(bytes, file_name), size: bytes.length }
}

/**
 * Stores a received file. It is written before the transaction, so that no transaction waits for the disk, and deleted
 * if the transaction fails. `store` may refuse the file, choose its place, and save what belongs to it.
 */
export const keepFile = async <T>(
  context: Context,
  { bytes, ...detail }: ReceivedFile,
  store: (context: Context, insert: (values?: NewEntry) => Promise<Entry>) => Promise<T>,
) => {
  await requireRoom(context, bytes.length)
  const slug = newSlug()
  const place = placeOf(context.tenant.id, slug)
  let kept = false
  await mkdir(dirname(place), { recursive: true })
  try {
    await writeFile(place, bytes)
    return await storeOnce(context, inner =>
      store(inner, async values => {
        const own = { name: detail.file_name, slug, detail, member_id: context.member?.id }
        const [entry] = await inner.db
          .insert(fileEntries)
          .values({ ...own, ...values })
          .returning()
        inner.afterCommit(() => (kept = true))
        return entry
      }),
    )
  } finally {
    if (!kept) await rm(place, { force: true })
  }
}

export const removeFiles = async (tenant: number, slugs: string[]) => {
  for (const slug of slugs) await rm(placeOf(tenant, slug), { force: true })
}

/** The files are deleted from the disk only after the commit. */
export const deleteFiles = async ({ db, tenant, afterCommit }: Context, where: SQL) => {
  const gone = await db.delete(fileEntries).where(where).returning()
  afterCommit(() =>
    removeFiles(
      tenant.id,
      gone.map(({ slug }) => slug),
    ),
  )
}

// As a generator, it opens the file only when somebody reads the answer.
async function* read(place: string, start: number, end: number) {
  yield* createReadStream(place, { start, end })
}

/**
 * Answers the content of a stored file. The file with this slug never changes. The headers prevent any script in it
 * from running.
 */
export const answerFile = async (
  { header }: Context,
  entry: Pick<Entry, 'tenant_id' | 'slug' | 'detail'> | undefined,
) => {
  const place = entry?.detail && placeOf(entry.tenant_id, entry.slug)
  const size = place && (await stat(place).catch(() => undefined))?.size
  if (!place || !size) throw notFound()
  const { file_name, mime_type } = entry.detail!
  const { start, end, partial } = rangeOf(header('range'), size)
  const disposition = isShownInline(mime_type) ? 'inline' : 'attachment'
  return new Response(ReadableStream.from(read(place, start, end)) as unknown as BodyInit, {
    status: partial ? 206 : 200,
    headers: {
      'content-type': mime_type,
      'content-length': String(end - start + 1),
      'content-disposition': `${disposition}; filename*=UTF-8''${encodeName(file_name)}`,
      'content-security-policy':
        "default-src 'none'; img-src 'self'; media-src 'self'; object-src 'self'; style-src 'unsafe-inline'",
      'x-content-type-options': 'nosniff',
      'accept-ranges': 'bytes',
      'cache-control': 'private, max-age=31536000, immutable',
      ...(partial && { 'content-range': `bytes ${start}-${end}/${size}` }),
    },
  })
}
