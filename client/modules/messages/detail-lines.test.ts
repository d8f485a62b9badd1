/*
 * Checks in one pass how a record is written as text and whether that text survives being put into
 * a WhatsApp link.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { whatsappShareAddress } from '@/components/people/whatsapp'
import { loadMessages } from '@/core/i18n'
import { detailLines } from './detail-lines'

test('a record becomes lines, by the given labels first, then those of its namespace, then the shared ones', async () => {
  setActivePinia(createPinia())
  await loadMessages('en', 'apps')
  // `gone` must vanish while 0 stays, and `&` and `#` would cut the text short if the address left
  // them unescaped.
  const record = { subject: true, message_content: 0, gone: null, status: 'pending', 'R&D': '#1' }
  const lines = detailLines(record, { subject: 'shared.name' }, 'ems')
  expect(lines).toBe('Name: Yes\nMessage Content: 0\nStatus: Pending\nR&D: #1\n')
  const address = new URL(whatsappShareAddress({ value: '+20 100 200 3000' }, lines))
  expect([address.pathname, address.searchParams.get('text')]).toEqual(['/201002003000', lines])
})
