import { formFields, type CrudFormField } from '@/components/form/fields'
import type { AnyRecord } from '@/core/crud'

/** The earliest and the latest time for the courier. The latest is never before the earliest. */
export const windowFields = (values: AnyRecord, more: Partial<Omit<CrudFormField, 'key' | 'idAs' | 'select'>>) => {
  const start = values.shipping_starts_at
  return formFields([
    {
      key: 'shipping_starts_at',
      label: 'shared.shipping_starts_at',
      type: 'date',
      date: { timePicker: true, autoApply: false },
      changed: () => (values.shipping_ends_at = null),
      ...more,
    },
    {
      key: 'shipping_ends_at',
      label: 'shared.shipping_ends_at',
      type: 'date',
      date: { timePicker: true, autoApply: false, minDate: start ? new Date(start) : undefined },
      ...more,
    },
  ])
}
