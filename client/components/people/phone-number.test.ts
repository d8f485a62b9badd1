/*
 * Checks in tables how stored phone numbers of different forms are read and how typed ones are
 * judged.
 */
import { expect, it } from 'vitest'
import { fakeServer } from '@/core/testing/fake-server'
import { checkPhoneNumber, readPhoneNumber } from './phone-number'

// Without a number, the passed 'SA' is ignored. Text with a leading 0 is not valid JSON, so it
// stays as it is.
it.each([
  [undefined, { value: '', country: 'EG' }],
  [1001234567, { value: '1001234567', country: 'SA' }],
  ['01001234567', { value: '01001234567', country: 'SA' }],
  ['{"value":"+201001234567","country":"EG"}', { value: '+201001234567', country: 'EG' }],
  [{ value: '5' }, { value: '5', country: 'SA' }],
])('reads the phone number %j', (given, number) => {
  fakeServer()
  expect(readPhoneNumber(given, 'SA')).toEqual(number)
})

// In the last row the typed dial code outweighs the given country, even though the number is
// invalid.
it.each([
  ['01001234567', 'EG', { valid: true, value: '+201001234567', country: 'EG' }],
  ['0100', 'EG', { valid: false, value: '0100', country: 'EG' }],
  ['+9665', 'EG', { valid: false, value: '+9665', country: 'SA' }],
])('checks %s as a number of %s', (text, country, checked) => expect(checkPhoneNumber(text, country)).toEqual(checked))
