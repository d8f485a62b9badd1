import { useCentralStore } from '@/core/stores/central'
import { useTeamStore } from '@/modules/team/store'
import type { CrudFormField } from './fields'

type Template = Pick<CrudFormField, 'type' | 'select'>

/** Ready templates that a field can name; they load what they need at their first use. */
const presets: Record<string, () => Promise<Template>> = {
  async currencies() {
    const central = useCentralStore()
    await central.fetchCurrencies()
    const options = Object.values(central.currencies.data)
    return {
      type: 'select',
      select: { filterable: true, options, labelField: 'code', valueField: 'code', valueSourceName: 'code' },
    }
  },
  'hr-employees': async () => ({
    type: 'select',
    select: {
      remote: true,
      fetch: useTeamStore().fetchMembers,
      labelField: 'name',
      valueField: 'id',
      valueSourceName: 'id',
      valueName: 'employee_id',
      model: 'employee',
    },
  }),
}

export const withPresets = (fields: CrudFormField[]): Promise<CrudFormField[]> =>
  Promise.all(fields.map(async field => ({ ...field, ...(await presets[field.preset ?? '']?.()) })))
