import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { fairTurns } from './turns'

test('many quick things of one caller pass the long ones of another, who takes only his places', async () => {
  const inTurn = fairTurns({ all: 3, ofOne: 2 })
  const done: string[] = []
  const all = (name: string, times: number, long: number) =>
    Array.from({ length: times }, () => inTurn(name, () => pause(long)).then(() => done.push(name)))
  const flood = all('flood', 10, 60)
  await Promise.all(all('quick', 20, 1))
  expect(done.filter(name => name === 'flood').length).toBeLessThan(5)
  await Promise.all(flood)
})

test('work that fails gives its place back', async () => {
  const inTurn = fairTurns({ all: 1 })
  await expect(inTurn('a', () => Promise.reject(new Error('broken off')))).rejects.toThrow('broken off')
  expect(await inTurn('a', async () => 'next')).toBe('next')
})
