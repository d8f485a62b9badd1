import { expect, test } from 'vitest'
import { isCommon, passwordMatches } from './passwords'

test('a member does not wait for a flood of guesses, and whoever comes after it hardly', async () => {
  const done: string[] = []
  const guess = (name: string, isStranger: boolean) =>
    passwordMatches('wrong', null, { isStranger }).then(() => done.push(name))
  const flood = Array.from({ length: 8 }, () => guess('flood', true))
  await Promise.all([guess('traveller', true), guess('member', false)])
  expect(done.filter(name => name === 'flood').length).toBeLessThan(4)
  await Promise.all(flood)
  expect(done).toHaveLength(10)
})

test('common passwords are known in any spelling', async () => {
  const common = ['12345678', 'Password1', 'ILOVEYOU', '١٢٣٤٥٦٧٨', 'correct horse']
  expect(await Promise.all(common.map(isCommon))).toEqual([true, true, true, true, false])
})
