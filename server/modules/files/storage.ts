import { statfs } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { serverSettings } from '../../settings'
import { fileEntries } from './tables'

/** The space that a company's files take, and the free space on the disk. There is no other limit. */
export const storageOf = async ({ db }: Context) => {
  const [{ used }] = await db
    .select({ used: sql<number>`coalesce(sum((${fileEntries.detail} ->> 'size')::bigint), 0)` })
    .from(fileEntries)
  // With a database server, the folder is created only with the first file.
  const { bavail, bsize } = await statfs(serverSettings.DATA_DIR).catch(() => statfs('.'))
  return { used, free: bavail * bsize }
}
