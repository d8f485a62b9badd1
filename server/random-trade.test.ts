/*
 * Runs random business requests against a company and checks that its books stay sound. In the
 * first test each step is followed by a fingerprint of the main tables, which must not move when a
 * request was refused. The second test sends requests five at a time and can only check the books
 * at the end, because overlapping requests have no clear state before and after.
 */
import { sql } from 'drizzle-orm'
import { expect, onTestFailed, onTestFinished, test } from 'vitest'
import { asOwner } from './core/callers'
import { agreeingPages } from './testing/agreeing-pages'
import { expectSoundBooks, rowsOf } from './testing/books'
import { isLongRun, seedsOr } from './testing/random-tools'
import { randomTrade } from './testing/random-trade'
import { agreeingStatements } from './testing/statements'

// A long run: TRADE_SEEDS=1-40 TRADE_STEPS=400 npm run with-postgres -- npx vitest run server/random-trade
const seeds = seedsOr(4)
const steps = Number(process.env.TRADE_STEPS ?? 200)
/**
 * In milliseconds: the usual 200 steps give 60,000 + 400,000, or 460 seconds.
 */
const timeout = 60_000 + steps * 2000

const begin = async (seed: number) => {
  const trade = await randomTrade(seed)
  if (isLongRun) onTestFinished(() => console.table(trade.counts))
  onTestFailed(() => console.error(`Seed ${seed}:\n${trade.log.join('\n')}`))
  return trade
}

const kept = ['journal_lines', 'stock_movements', 'scheduled_payments', 'revenues', 'payments', 'branch_numbers']
/**
 * One hash for each table over all its rows as text. The order by id is needed, since otherwise
 * equal rows could give different hashes.
 */
const fingerprint = sql.raw(
  kept.map(table => `select md5(string_agg(kept::text, '' order by id)) from ${table} kept`).join(' union all '),
)

test.for(seeds)(
  'the books hold whatever is done, and what is refused changes nothing: seed %i',
  { timeout },
  async seed => {
    const { here, next } = await begin(seed)
    const state = () => asOwner(here, context => rowsOf(context, fingerprint))
    let [before, accepted] = [await state(), 0]
    for (let step = 1; step <= steps; step++) {
      const { status } = await next()
      const after = await state()
      expect(status).toBeLessThan(500)
      if (status < 300) accepted++
      else expect(after).toEqual(before)
      before = after
      if (step % 100 === 0 || step === steps) {
        await expectSoundBooks(here)
        // Read again after the checks, so that the next step is compared with the state they
        // leave.
        before = await state()
      }
    }
    // A run in which most requests are refused would prove little; 200 steps need more than 100
    // accepted ones.
    expect(accepted).toBeGreaterThan(steps / 2)
    await agreeingStatements(here, 'branch_id=all')
    await agreeingPages(here)
  },
)

// The database decides which request comes first, so a seed does not always give the same run. Only used for the long
// run on PostgreSQL.
test.runIf(isLongRun).for(seeds)('they hold too when several work at once: seed %i', { timeout }, async seed => {
  const { here, next } = await begin(seed)
  // With 200 steps this makes 20 rounds of five requests, 100 in all.
  for (let step = 0; step < steps / 2; step += 5)
    for (const { status } of await Promise.all(Array.from({ length: 5 }, next))) expect(status).toBeLessThan(500)
  await expectSoundBooks(here)
})
