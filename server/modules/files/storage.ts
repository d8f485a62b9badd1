import { statfs } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { serverSettings } from '../../settings'
import { fileEntries } from './tables'

export const disk = {
  async space() {
    // The folder of a database server's suite may still be missing.
    const { bavail, blocks, bsize } = await statfs(serverSettings.DATA_DIR).catch(() => statfs('.'))
    return { free: bavail * bsize, size: blocks * bsize }
  },
}

/**
 * The part of the disk that stays free of files, because without room its database stops. Members can still store files
 * where visitors have used up what they may.
 */
const keptFree = { members: 1 / 50, visitors: 1 / 10 }

export const requireRoom = async ({ member }: Context, bytes: number) => {
  const { free, size } = await disk.space()
  if (free - bytes < size * keptFree[member ? 'members' : 'visitors']) throw new Refusal(413, 'disk_full')
}

/** The space that a company's files take, and the free space on the disk. */
export const storageOf = async ({ db }: Context) => {
  const [{ used }] = await db
    .select({ used: sql<number>`coalesce(sum((${fileEntries.detail} ->> 'size')::bigint), 0)` })
    .from(fileEntries)
  return { used, free: (await disk.space()).free }
}
