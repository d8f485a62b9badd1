import { statfs } from 'node:fs/promises'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { Refusal } from '../../core/refusal'
import { CannotStart, logFailure } from '../../core/start'
import { serverSettings } from '../../settings'
import { fileEntries } from './tables'

export const disk = {
  async space() {
    // The folder of a database server's suite may still be missing.
    const { bavail, blocks, bsize } = await statfs(serverSettings.DATA_DIR).catch(() => statfs('.'))
    return { free: bavail * bsize, size: blocks * bsize }
  },
}

const gigabyte = 2 ** 30

/**
 * What stays free of files, because without room the database stops: a part of a small disk, and of a larger one no more
 * than a database needs. Members can still store files where visitors have used up what they may.
 */
const keptFree = {
  members: (size: number) => Math.min(size / 50, gigabyte),
  visitors: (size: number) => Math.min(size / 10, 5 * gigabyte),
}

export const requireRoom = async ({ member }: Context, bytes: number) => {
  const { free, size } = await disk.space()
  const who = member ? 'members' : 'visitors'
  const kept = keptFree[who](size)
  if (free - bytes >= kept) return
  const [left, wanted] = [free, kept].map(room => `${(room / gigabyte).toFixed(1)} GB`)
  const news = `The disk with the data folder has hardly any room left: ${who} can store nothing there until more than ${wanted} are free (now ${left}).`
  logFailure('storing a file', new CannotStart(news))
  throw new Refusal(413, 'disk_full')
}

/** The space that a company's files take, and the free space on the disk. */
export const storageOf = async ({ db }: Context) => {
  const [{ used }] = await db
    .select({ used: sql<number>`coalesce(sum((${fileEntries.detail} ->> 'size')::bigint), 0)` })
    .from(fileEntries)
  return { used, free: (await disk.space()).free }
}
