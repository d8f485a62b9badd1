import { setTimeout as after } from 'node:timers/promises'
import type { openEmbedded } from './embedded'

/** However many rows the others have, a company of which a hundred are not known is planned as an empty one. */
const grown = `
  select oid::regclass as name from pg_class
  where relkind = 'r' and relnamespace = current_schema()::regnamespace and pg_stat_get_mod_since_analyze(oid) > 100`

/** The database counts changes no oftener itself. */
const shortestPause = 1000
/** Others wait meanwhile, so it takes a fiftieth of the time at most. */
const pauseAfter = (taken: number) => Math.max(shortestPause, 50 * taken)

/**
 * Lets the embedded database learn of the tables that have grown, since it plans its queries by what it knows of them. A
 * database server does so by itself. Answers what is to be called after each transaction.
 */
export const followGrowth = ({ query, transaction }: Awaited<ReturnType<typeof openEmbedded>>) => {
  let pause = shortestPause
  let looking = false
  const look = async () => {
    await after(pause, undefined, { ref: false })
    let taken = 0
    // Table by table, so that others get their turn in between.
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
