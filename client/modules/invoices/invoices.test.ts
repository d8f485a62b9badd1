import { signingFrame } from '@contract/signing'
import { expect, test } from 'vitest'
import { monthsOf } from './documents'
import { buildInvoiceQrCode } from './print/qr-code'

const hex = (base64: string) => [...atob(base64)].map(byte => byte.charCodeAt(0).toString(16).padStart(2, '0')).join('')
const invoice = { from_name: 'ن', invoice_date: 'D', total: 11.5, taxes: 0 }

test('the QR text is five records whose lengths count bytes', () => {
  expect(hex(buildInvoiceQrCode(invoice, 'App', '77'))).toBe(
    '0102d986' + '02023737' + '030144' + '040431312e35' + '050130',
  )
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: null }, 'A'))).toMatch(/^010141020430303030/)
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: 'ن'.repeat(100) }))).toMatch(/^01c8d986/)
  expect(hex(buildInvoiceQrCode({ ...invoice, from_name: 'x'.repeat(300) }))).toMatch(/^01012c78/)
})

test('the signing frame escapes backslashes and single quotes, and nothing else', () =>
  expect(signingFrame(String.raw`"O'Hara\"`)).toBe(String.raw`{Document:'"O\'Hara\\"',Type:'SIGN_DOCUMENT'}`))

test.each([
  ['2026-01-15', '2026-03-10', 3],
  ['2026-02-01', '2026-02-28', 1],
  ['2026-11-30', '2027-01-01', 3],
])('from %s to %s are %i months', (start, end, months) => expect(monthsOf(start, end)).toBe(months))
