import { useCentralStore } from '@/core/stores/central'
import { useStaffStore } from '@/core/stores/staff'
import type { CrudFormField } from './fields'

type Template = Pick<CrudFormField, 'type' | 'select'>

/** Ready-made templates that a field can use by name. */
const presets: Record<string, () => Template> = {
  currencies() {
    const central = useCentralStore()
    // The form does not wait for them. An error has already been shown.
    central.fetchCurrencies().catch(() => {})
    return {
      type: 'select',
      select: {
        filterable: true,
        labelField: 'code',
        valueField: 'code',
        get options() {
          return Object.values(central.currencies.data)
        },
      },
    }
  },
  'hr-employees': () => ({
    type: 'select',
    select: { remote: true, fetch: useStaffStore().fetchMembers, valueName: 'employee_id', model: 'employee' },
  }),
}

export const withPresets = <const Name extends string>(fields: CrudFormField<Name>[]): CrudFormField<Name>[] =>
  fields.map(field => ({ ...field, ...(presets[field.preset ?? '']?.() as Partial<CrudFormField<Name>>) }))
