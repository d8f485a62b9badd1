/*
 * Checks the sentence that an audit record is shown as: which record it concerns, the document it
 * belongs to and the changed fields.
 */
import { modelClass } from '@contract/models'
import { expect, it } from 'vitest'
import { installMixin } from '@/core/mixin'
import { mount } from '@/core/testing/mount'
import AuditContent from './components/AuditContent.vue'

/**
 * The parent's number comes from quotation_id. With an unknown line type the expected text shows
 * the raw type and the parent without its number.
 */
const quotationItem = {
  event: 'updated',
  auditable_type: modelClass.customerQuotationItem,
  auditable: { parent_model: modelClass.customerQuotation, quotation_id: 7 },
  old_values: { price: 1, count: 2 },
}

it.each<[string, object, string]>([
  ['a line of a document', quotationItem, 'shared.item #5 shared.in crm.customer_quotation#7 price, count'],
  [
    'a line of an unknown kind',
    { ...quotationItem, auditable_type: 'Line' },
    'Line #5 shared.in crm.customer_quotation price, count',
  ],
  ['a deleted record', { event: 'deleted', auditable_type: 'areas', old_values: { name: 'x' } }, 'shared.area #5'],
])('tells of %s', (_, audit, told) => {
  const given = { id: 1, auditable_id: 5, created_at: '2026-05-01T10:00:00Z', user: { name: 'Mona' }, ...audit }
  const { root } = mount(AuditContent, { audit: given }, {}, { install: installMixin })
  const text = root.querySelector('.audit')!.textContent!.replace(/\s+/g, ' ').trim()
  // Cuts off everything up to the verb, so the user and the time do not affect the comparison.
  expect(text.replace(/^.*, shared.audit_has shared.audit_\w+?d /, '')).toBe(told)
})
