import { and, count, eq, gt, inArray, isNotNull, lt, not, sql } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { networkOf } from '../../core/network'
import { invalid, Refusal } from '../../core/refusal'
import { attached } from './access'
import { deleteFiles, keepFile, receive } from './disk'
import { fileRecord, ownUploads, tiesOf, type Owner } from './record'
import { attachments, fileEntries } from './tables'
import { harmlessName, isOneOf, unknownType } from './types'

const megabyte = 2 ** 20
const largest = 10 * megabyte

/** The most that one network address can upload in 15 minutes. A whole office may share it. */
const most = { files: 100, bytes: 300 * megabyte }

/** Options for an endpoint that accepts uploads of visitors. */
export const takesUploads = { for: 'anyone', ownTransactions: true, largestBody: largest + 2 ** 16 } as const

const checkAmount = async (context: Context) => {
  await takeTurns(context, `uploads from ${networkOf(context)}`)
  const lately = gt(fileEntries.created_at, sql`now() - interval '15 minutes'`)
  const [sent] = await context.db
    .select({ files: count(), bytes: sql`coalesce(sum((${fileEntries.detail} ->> 'size')::int), 0)`.mapWith(Number) })
    .from(fileEntries)
    .where(and(eq(fileEntries.sender, networkOf(context)), lately))
  if (sent.files >= most.files || sent.bytes >= most.bytes) throw new Refusal(429, 'too_many_attempts')
}

/**
 * Stores an upload by somebody who cannot browse the company's files: a visitor, or a customer in the portal. Members
 * cannot find it until `attachFiles` links it to a record. If no record takes it within a day, it is deleted. `field`
 * limits it to that field of a form; by default it is for the sender's own records.
 */
export const keepUpload = async (context: Context, given: unknown, field = ownUploads(context), kinds?: string[]) => {
  const file = await receive(given)
  if (file.size > largest) throw new Refusal(413, 'too_large')
  const { mime_type } = file
  if (mime_type === unknownType || (kinds && !isOneOf(mime_type, kinds))) throw invalid({ file: 'file_type' })
  file.file_name = harmlessName(file.file_name, mime_type)
  return keepFile(context, file, async (inner, insert) => {
    await checkAmount(inner)
    const entry = await insert({ disk: 'public', sender: networkOf(context), waits_for: field })
    return (await fileRecord.complete(inner, [entry]))[0]
  })
}

/** Call it when records are deleted: it deletes the files that visitors have sent with them. */
export const deleteUploads = async (context: Context, owner: Owner, ids: number[]) => {
  const ties = await context.db.delete(attachments).where(tiesOf(owner, ids)).returning()
  const files = ties.map(({ file_id }) => file_id)
  await deleteFiles(context, and(inArray(fileEntries.id, files), isNotNull(fileEntries.sender), not(attached()))!)
}

export const deleteForgotten = (context: Context) => {
  const isOld = lt(fileEntries.created_at, sql`now() - interval '1 day'`)
  return deleteFiles(context, and(isNotNull(fileEntries.sender), isOld, not(attached()))!)
}
