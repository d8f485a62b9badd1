import { and, count, eq, gt, inArray, isNotNull, lt, not, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { invalid, Refusal } from '../../core/refusal'
import { attached } from './access'
import { deleteFiles, keepFile, receive } from './disk'
import { fileRecord, ownUploads, tiesOf, type Owner } from './record'
import { attachments, fileEntries } from './tables'
import { unknownType, isOneOf } from './types'

const megabyte = 2 ** 20
const largest = 10 * megabyte

/** What one network address may upload in 15 minutes. A whole office can share it. */
const most = { files: 100, bytes: 300 * megabyte }

/** For an endpoint that takes what visitors upload. */
export const takesUploads = { for: 'anyone', ownTransactions: true, largestBody: largest + 2 ** 16 } as const

const checkAmount = async (context: Context) => {
  await takeTurns(context, `uploads from ${context.address}`)
  const lately = gt(fileEntries.created_at, sql`now() - interval '15 minutes'`)
  const [sent] = await context.db
    .select({ files: count(), bytes: sql`coalesce(sum((${fileEntries.detail} ->> 'size')::int), 0)`.mapWith(Number) })
    .from(fileEntries)
    .where(and(eq(fileEntries.sender, context.address), lately))
  if (sent.files >= most.files || sent.bytes >= most.bytes) throw new Refusal(429, 'too_many_attempts')
}

/**
 * Keeps what somebody uploads who cannot browse the company's files: a visitor, or a customer in the portal. No member
 * finds it before `attachFiles` ties it to a record, and what no record takes within a day is deleted. With a `field` it is
 * for that field of a form alone, without one for its sender's own records.
 */
export const keepUpload = async (context: Context, given: unknown, field = ownUploads(context), kinds?: string[]) => {
  const file = await receive(given)
  if (file.size > largest) throw new Refusal(413, 'too_large')
  const { mime_type } = file
  if (mime_type === unknownType || (kinds && !isOneOf(mime_type, kinds))) throw invalid({ file: 'file_type' })
  return keepFile(context, file, async (inner, insert) => {
    await checkAmount(inner)
    const entry = await insert({ disk: 'public', sender: context.address, waits_for: field })
    return (await fileRecord.complete(inner, [entry]))[0]
  })
}

/** For records that are deleted: what visitors have sent with them goes, too. */
export const deleteUploads = async (context: Context, owner: Owner, ids: number[]) => {
  const ties = await context.db.delete(attachments).where(tiesOf(owner, ids)).returning()
  const files = ties.map(({ file_id }) => file_id)
  await deleteFiles(context, and(inArray(fileEntries.id, files), isNotNull(fileEntries.sender), not(attached()))!)
}

export const deleteForgotten = (context: Context) => {
  const isOld = lt(fileEntries.created_at, sql`now() - interval '1 day'`)
  return deleteFiles(context, and(isNotNull(fileEntries.sender), isOld, not(attached()))!)
}
