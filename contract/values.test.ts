/*
 * Runs each helper with its listed arguments and compares the result.
 */
import { expect, test } from 'vitest'
import { isNumeric, isTruthy, numberOrZero, plainPhoneNumber, safeJsonParse, valueCasts } from './values'

test.each<[(...values: any[]) => unknown, unknown[], unknown]>([
  [isTruthy, [undefined], false],
  [isTruthy, [null], false],
  [isTruthy, [''], false],
  [isTruthy, [0], false],
  [isTruthy, ['0'], false],
  [isTruthy, ['false'], false],
  [isTruthy, ['1'], true],
  [isTruthy, ['no'], true],
  [isTruthy, [[]], true],
  [isNumeric, ['12.5'], true],
  [isNumeric, ['12 EGP'], false],
  [numberOrZero, ['12.5'], 12.5],
  [numberOrZero, [null], 0],
  [numberOrZero, ['many'], 0],
  [safeJsonParse, ['{}'], {}],
  [safeJsonParse, ['plain'], 'plain'],
  [safeJsonParse, ['plain', false, []], []],
  [safeJsonParse, ['', true, []], []],
  [safeJsonParse, [undefined], undefined],
  [valueCasts.number, [1.005], 1.01],
  [valueCasts.number, [10.075], 10.08],
  [valueCasts.number, [-2.5, 0], -3],
  [valueCasts.number, ['7.12345', 3], 7.123],
  [plainPhoneNumber, ['+20100+1'], '20100+1'],
  [plainPhoneNumber, [20100], '20100'],
  [plainPhoneNumber, [{ value: '+20100', country: 'EG' }], '20100'],
  [plainPhoneNumber, [{ value: null }], undefined],
  [plainPhoneNumber, [null], undefined],
])('%o of %o is %o', (helper, values, result) => {
  // Compares by content, since parsing '{}' creates a new object.
  expect(helper(...values)).toEqual(result)
})
