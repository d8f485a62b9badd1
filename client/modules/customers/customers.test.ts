/*
 * Checks which names and numbers an import reports as repeated, and the labels of call results.
 */
import { callResultLabel } from '@contract/crm'
import { expect, it } from 'vitest'
import { duplicatesIn } from './import-duplicates'

/**
 * "Lotus" is there three times, so it is reported twice. The first cell counts only as 0100, which
 * leaves 0111 unrepeated, and the empty rows do not repeat each other.
 */
const sheet = [
  ['contact_phone', 'company_name'],
  ['0100,0111', 'Lotus'],
  ['0111', 'Lotus'],
  ['0100', 'Lotus'],
  [null, null],
  [null, null],
]

it.each([
  ['disabled', ['Lotus', 'Lotus'], ['0100']],
  ['name_only', [], ['0100']],
  ['name_n_phone', [], []],
])('finds what a file repeats against the rule "%s", by the first number of a cell', (rule, names, numbers) => {
  expect(duplicatesIn(sheet, rule)).toEqual({ names, numbers })
})

it.each([
  ['interested', 'crm.interested_but_waiting'],
  ['no_answer', 'crm.no_answer'],
  ['unheard_of', ''],
  [null, 'shared.please_select'],
])('labels the result %s', (result, label) => expect(callResultLabel(result)).toBe(label))
