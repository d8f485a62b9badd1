import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { flag, json, ref, secret, table } from '../../core/columns'
import { members } from '../team/tables'

export interface StoredFile {
  file_name: string
  mime_type: string
  size: number
}

/** The company's folders and files, in one tree. */
export const fileEntries = table(
  'file_entries',
  {
    name: text().notNull(),
    description: text(),
    is_folder: flag(),
    folder_id: ref((): PgTable => fileEntries, 'cascade'),
    /** Whoever knows it can open the file, so it is long and random. It is also the file's name on the disk. */
    slug: text().notNull(),
    disk: text().notNull().default('default'),
    /** The slugs from the root to this folder. */
    virtual_path: text(),
    detail: json<StoredFile>(),
    /** Uploaded for a record. While no record has it, only the person who uploaded it can see it. */
    of_record: flag(),
    member_id: ref((): PgTable => members, 'set null'),
    /** The network address from which a visitor or a customer in the portal has uploaded it. */
    sender: secret(text()),
    /** The form field for which it was uploaded, or the login of the sender. Cleared when a record takes the file. */
    waits_for: secret(text()),
  },
  { unique: [['slug']], indexes: [['sender', 'created_at']] },
)

/** Links files to records of any kind. */
export const attachments = table(
  'attachments',
  {
    file_id: ref(() => fileEntries, 'cascade').notNull(),
    owner_type: text().notNull(),
    owner_id: integer().notNull(),
    /** The role of the file on the record, such as "signature". */
    collection: text().notNull(),
  },
  { unique: [['owner_type', 'owner_id', 'collection', 'file_id']] },
)
