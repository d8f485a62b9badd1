import { setTimeout as after } from 'node:timers/promises'
import type { openEmbedded } from './embedded'
import { hasRoom } from './engines'

/**
 * Tables with more than a hundred changes since the last analysis. The limit is this low because a company whose
 * hundred rows are not yet known is planned like an empty one, however many rows others have.
 */
const grown = `
  select oid::regclass as name from pg_class
  where relkind = 'r' and relnamespace = current_schema()::regnamespace and pg_stat_get_mod_since_analyze(oid) > 100`

type Embedded = Awaited<ReturnType<typeof openEmbedded>>

/**
 * The embedded database does not clean up by itself after rows have changed, and uses the files of its log again only
 * after a checkpoint. One table at a time, so that others wait for no more than that.
 */
export const cleanUp = async ({ query }: Pick<Embedded, 'query'>, folder: string) => {
  const tables = await query("select oid::regclass as name from pg_class where relkind = 'r'")
  // A damaged table must not keep the others from it, nor the log from its end.
  for (const { name } of tables.rows) await query(`vacuum analyze ${name}`).catch(() => {})
  // On a full disk it would end the server, which can still answer.
  if (hasRoom(folder)) await query('checkpoint')
}

/** The database itself counts changes no more often than this. */
const shortestPause = 1000
/** Everybody waits during an analysis, so it may take at most a fiftieth of the time. */
const pauseAfter = (taken: number) => Math.max(shortestPause, 50 * taken)

/**
 * Analyzes tables of the embedded database that have grown, because it plans queries by what it knows about them. A
 * database server does so by itself. Returns the function to call after each transaction.
 */
export const followGrowth = ({ query, transaction }: Embedded) => {
  let pause = shortestPause
  let looking = false
  const look = async () => {
    await after(pause, undefined, { ref: false })
    let taken = 0
    // One table at a time, so that other transactions can run in between.
    for (const { name } of (await query(grown)).rows)
      await transaction(async own => {
        const started = performance.now()
        await own.query(`analyze ${name}`)
        taken += performance.now() - started
      })
    pause = pauseAfter(taken)
  }
  return () => {
    if (looking) return
    looking = true
    void look()
      .catch(() => {})
      .finally(() => (looking = false))
  }
}
