/*
 * Checks the hours on both sides of each change of greeting.
 */
import { expect, it } from 'vitest'
import { greetingAt } from './greeting'

it.each([
  [11, 'shared.good_morning'],
  [12, 'shared.good_afternoon'],
  [17, 'shared.good_afternoon'],
  [18, 'shared.good_evening'],
])('greets at %i by the time of day', (hour, text) => expect(greetingAt(hour).text).toBe(text))
