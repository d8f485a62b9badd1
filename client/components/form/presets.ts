import { useCentralStore } from '@/core/stores/central'
import { useStaffStore } from '@/core/stores/staff'
import type { CrudFormField } from './fields'

type Template = Pick<CrudFormField, 'type' | 'select'>

/** Ready templates that a field can name. */
const presets: Record<string, () => Template> = {
  currencies() {
    const central = useCentralStore()
    // The form does not wait for them; a failure has been shown.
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

export const withPresets = (fields: CrudFormField[]): CrudFormField[] =>
  fields.map(field => ({ ...field, ...presets[field.preset ?? '']?.() }))
