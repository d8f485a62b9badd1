import { and, eq, isNull, not, or, sql, type SQL } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { onExistingRecords, onVisibleRecords } from '../../core/visible-record'
import { attachments, fileEntries } from './tables'

export const attached = (where?: SQL) =>
  sql`exists (select 1 from ${attachments} where ${and(eq(attachments.file_id, fileEntries.id), where)})`

/** On a record that still exists. A file whose record was deleted is as free as before. */
const ofExisting = (context: Context) => onExistingRecords(context, attachments.owner_type, attachments.owner_id)
export const inUse = async (context: Context) => attached(await ofExisting(context))

const ofOthers = ({ member }: Context) => sql`${fileEntries.member_id} is distinct from ${member?.id ?? 0}`

const ofRecords = (context: Context, purpose: Purpose) =>
  onVisibleRecords(context, attachments.owner_type, attachments.owner_id, purpose)

/**
 * Every member sees files that belong to no record. Exceptions are files that a visitor has sent, and files that
 * somebody else has uploaded for a record that does not have them. An attached file is visible to everybody who sees
 * one of its records.
 */
export const seenFiles = async (context: Context) => {
  if (!context.member) return sql`false`
  const shared = context.can('admin') ? undefined : sql`not (${fileEntries.of_record} and ${ofOthers(context)})`
  const loose = and(not(await inUse(context)), isNull(fileEntries.sender), shared)
  return context.member.is_owner ? undefined : or(loose, attached(await ofRecords(context, 'view')))
}

/**
 * Files that the caller may not rename or delete: files of records that he may not change, and files that others have
 * uploaded. The latter also when they are attached, since he can attach any free file to a record of his own.
 */
export const protectedFiles = async (context: Context) => {
  const { member, can } = context
  if (member?.is_owner) return sql`false`
  const closed = and(await ofExisting(context), not(await ofRecords(context, 'update')))
  return or(attached(closed), can('admin') ? undefined : ofOthers(context))
}
