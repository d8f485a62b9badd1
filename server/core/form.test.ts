/*
 * Sends forms built by the platform's own `FormData` through `readForm`, with quotes, line ends
 * and Arabic in names and values.
 */
import { expect, test } from 'vitest'
import { readForm } from './form'

test('a form comes as its browser has made it, by the boundary that is named first', async () => {
  const form = new FormData()
  form.append('الاسم "كاملا"', 'First\r\n--line')
  form.append('file', new File(['a\r\n'], 'فاتورة\u2028"1"\\'))
  form.append('none', '')
  const sent = new Response(form)
  const type = sent.headers.get('content-type')!
  const bytes = Buffer.from(await sent.arrayBuffer())
  expect(readForm(bytes, `${type}; boundary=other`)).toEqual([
    ['الاسم "كاملا"', 'First\r\n--line'],
    ['file', { name: 'فاتورة\u2028"1"\\', bytes: Buffer.from('a\r\n') }],
    ['none', ''],
  ])
  expect(() => readForm(bytes, type.replace('boundary', 'xboundary'))).toThrow()
  // Cutting 20 bytes breaks the closing mark, so the last field has no end and the form is
  // refused.
  expect(() => readForm(bytes.subarray(0, -20), type)).toThrow()
})
