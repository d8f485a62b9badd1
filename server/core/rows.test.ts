/*
 * Checks that `insertAll` stores a large batch exactly as it stores single rows. Each case is
 * inserted twice, row by row and then at once, and the two results are compared without their ids.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { samples } from '../testing/papers'
import { company } from '../testing/suite'
import { inBackground, type Context } from './context'
import { insertAll } from './rows'

type Sample = typeof samples.$inferInsert

/**
 * Values that are easily damaged on their way through text: quotes, backslashes, the word "null"
 * beside a real null, an empty text, half a surrogate pair, nested lists and very large or small
 * numbers.
 */
const some: Sample[] = [
  { name: 'a "quoted" \\ {text}, ’\n\t', kind: 'large', amount: 12.3456, rate: 0.00000001, place: -7 },
  { name: 'null', is_open: false, issued_on: '2026-02-28', seen_at: new Date('2026-03-29T01:30:00.123Z') },
  { name: '', title: { en: 'Cairo "1"', ar: 'القاهرة' }, words: ['x', 'y,\\"z'], value: '0012' },
  { name: 'half \ud83d', words: [], value: [{ a: null }, 'null', 2 ** 40] },
  { name: null, amount: 99_999_999_999_999, place: null, title: null, value: null, rate: undefined },
]
/**
 * These 100 rows exceed the 50 from which `insertAll` tries `insertLists`. With fewer, both sides
 * would take the same way.
 */
const many = Array.from({ length: 20 }, () => some).flat()

test('many rows are stored as each of them would be alone, in their order', async () => {
  const here = await company()
  const moment = new Date('2020-01-01T00:00:00Z')
  // Empty rows and SQL expressions make `insertLists` return undefined, so these cases cover the
  // fallback to the ordinary statement.
  const cases: [what: string, rows: Sample[]][] = [
    ['values of all kinds', many],
    ['nothing but what is usual', many.map(() => ({}))],
    ['a time of their own', many.map(row => ({ ...row, created_at: moment }))],
    ['a time of their own for some', many.map((row, place) => (place % 2 ? { ...row, created_at: moment } : row))],
    ['worked out by the database', many.map(row => ({ ...row, place: sql`3 + 4` }) as unknown as Sample)],
  ]
  const withoutIds = (rows: (typeof samples.$inferSelect)[]) => rows.map(({ id: _, ...row }) => row)
  await inBackground(here, async (context: Context) => {
    for (const [what, rows] of cases) {
      const alone = []
      for (const row of rows) alone.push(...(await insertAll(context, samples, [row])))
      const together = await insertAll(context, samples, rows)
      expect(withoutIds(together), what).toEqual(withoutIds(alone))
      const ids = together.map(({ id }) => id)
      // Ascending ids show that rows were also stored in their order, not merely returned in it.
      expect(ids, what).toEqual(ids.toSorted((one, other) => one - other))
    }
  })
})
