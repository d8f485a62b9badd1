import { statfs } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { serverSettings } from '../../settings'
import { fileEntries } from './tables'

/** The bytes of a company's files, and those that the disk still takes: there is no other quota. */
export const storageOf = async ({ db }: Context) => {
  const [{ used }] = await db
    .select({ used: sql<number>`coalesce(sum((${fileEntries.detail} ->> 'size')::bigint), 0)` })
    .from(fileEntries)
  // With a database server the folder is made with the first file.
  const { bavail, bsize } = await statfs(serverSettings.DATA_DIR).catch(() => statfs('.'))
  return { used, free: bavail * bsize }
}
