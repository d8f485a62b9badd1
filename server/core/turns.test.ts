import { expect, onTestFinished, test, vi } from 'vitest'
import { fairTurns } from './turns'

test.each([
  ['once the first have ended', { all: 3 }, 3],
  ['at once, if he has only some of the places', { all: 3, ofOne: 2 }, 0],
])('many quick things of one caller pass the long ones of another %s', async (_, places, before) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const inTurn = fairTurns(places)
  const done: string[] = []
  const pause = (long: number) => new Promise<void>(resolve => void setTimeout(resolve, long))
  const all = (name: string, times: number, long: number) =>
    Array.from({ length: times }, () => inTurn(name, () => pause(long)).then(() => done.push(name)))
  const flood = all('flood', 10, 60)
  const quick = all('quick', 20, 1)
  await vi.runAllTimersAsync()
  expect(done.lastIndexOf('quick')).toBe(before + 19)
  await Promise.all([...flood, ...quick])
})

test('work that fails gives its place back', async () => {
  const inTurn = fairTurns({ all: 1 })
  await expect(inTurn('a', () => Promise.reject(new Error('broken off')))).rejects.toThrow('broken off')
  expect(await inTurn('a', async () => 'next')).toBe('next')
})
