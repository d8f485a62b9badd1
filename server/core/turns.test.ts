/*
 * Checks that `fairTurns` serves a modest caller soon beside greedy ones, limits what waits, and
 * frees places after failures. The tests of fairness run in simulated time: `besideOthers` sets up
 * endless competitors, and each test then adds its own caller and moves the clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fairTurns } from './turns'

const pause = (long: number) => new Promise<void>(resolve => void setTimeout(resolve, long))

/** Others who ask again as soon as they are answered, each for so many things at once, and how long these take. */
interface Others {
  people?: number
  atOnce?: number
  long?: number
}

const besideOthers = async (places: Parameters<typeof fairTurns>[0], { people = 1, atOnce = 1, long = 8 }: Others) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const inTurn = fairTurns(places)
  const goOn = async (name: string) => {
    for (;;) await inTurn(name, () => pause(long))
  }
  // With 8 people and 1 at once, eight lines have one loop each; with 1 and 300, a single line has
  // 300.
  for (let other = 0; other < people * atOnce; other++) void goOn(`other ${other % people}`)
  // Lets the others use up their share before the tested caller asks.
  await vi.advanceTimersByTimeAsync(5000)
  return inTurn
}

// The page itself needs 12 × 15 = 180 ms of work. In the last case two of three places are taken
// for a minute, and `ofOne` keeps the third open, so 200 ms suffice.
test.each([
  ['eight programs that never pause', { all: 1 }, { people: 8 }, 800],
  ['a flood of one login', { all: 1 }, { atOnce: 300 }, 400],
  ['long work of somebody who gets only some of the places', { all: 3, ofOne: 2 }, { atOnce: 9, long: 60_000 }, 200],
])('a page of twelve requests is soon there beside %s', async (_, places, others, longest) => {
  const inTurn = await besideOthers(places, others)
  let answered = 0
  for (let request = 0; request < 12; request++) void inTurn('page', () => pause(15)).then(() => answered++)
  await vi.advanceTimersByTimeAsync(longest)
  expect(answered).toBe(12)
})

test('whoever has taken much waits longer, but not for ever', async () => {
  const inTurn = await besideOthers({ all: 1 }, { people: 8 })
  // Ten seconds of the only place are charged as forty, but capped at two seconds after the work
  // ends. The next request comes about one second after that end, so it still has to wait for
  // roughly another second.
  void inTurn('much', () => pause(10_000))
  await vi.advanceTimersByTimeAsync(11_000)
  let answered = false
  void inTurn('much', () => pause(15)).then(() => (answered = true))
  await vi.advanceTimersByTimeAsync(1000)
  expect(answered).toBe(false)
  await vi.advanceTimersByTimeAsync(2000)
  expect(answered).toBe(true)
})

test('of one caller only so much waits, and all of that is answered', async () => {
  const inTurn = fairTurns({ all: 1 })
  const asked = await Promise.allSettled(Array.from({ length: 3100 }, () => inTurn('a', () => Promise.resolve())))
  // One enters at once and 3000 wait; the other 99 are refused.
  expect(asked.filter(({ status }) => status === 'fulfilled')).toHaveLength(3001)
})

test('work that fails gives its place back', async () => {
  // With a single place, one that was not given back would keep the second call waiting for ever.
  const inTurn = fairTurns({ all: 1 })
  await expect(inTurn('a', () => Promise.reject(new Error('broken off')))).rejects.toThrow('broken off')
  expect(await inTurn('a', async () => 'next')).toBe('next')
})
