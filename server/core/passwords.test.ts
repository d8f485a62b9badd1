/*
 * Checks that password guesses share the few hashing turns fairly, and that long or oddly spelled
 * passwords are handled quickly and alike.
 */
import { expect, test } from 'vitest'
import { isCommon, passwordMatches } from './passwords'

test('nobody waits for a flood of guesses, nor for somebody who enters his own password again and again', async () => {
  const done: string[] = []
  const guess = (from: string, isStranger = false) =>
    passwordMatches('wrong', null, { from, isStranger }).then(() => done.push(from))
  const flood = Array.from({ length: 30 }, () => [guess('flood', true), guess('again')]).flat()
  await Promise.all([guess('traveller', true), guess('member')])
  // The 60 flood guesses were asked for first, so serving strictly in order would finish nearly
  // all 62 before these two.
  expect(done.length).toBeLessThan(45)
  await Promise.all(flood)
  expect(done).toHaveLength(62)
})

test('a password that would take minutes to compare takes no longer than any other', { timeout: 5000 }, async () => {
  // Combining marks are slow to put in order, so `uniform` must cut the text before it normalizes.
  expect(await passwordMatches('\u0300\u0316'.repeat(200_000))).toBe(false)
})

test('common passwords are known in any spelling', async () => {
  const common = ['12345678', 'Password1', 'ILOVEYOU', '١٢٣٤٥٦٧٨', 'correct horse']
  expect(await Promise.all(common.map(isCommon))).toEqual([true, true, true, true, false])
})
