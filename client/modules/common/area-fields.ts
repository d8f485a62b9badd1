import { plainLetters } from '@contract/letters'
import { required } from '@vuelidate/validators'
import { formFields } from '@/components/form/fields'
import { stateRules } from '@/components/select/state-rules'
import { useCentralStore } from '@/core/stores/central'
import type { Area } from '@/core/stores/shared-resources'

/** All provinces of a country are loaded at once, so the typed text filters them here. */
const findProvinces = async ({ country, search }: { country?: Area['country']; search: string }) => {
  if (!country) return { data: [] }
  const provinces = await useCentralStore().fetchStates(country.id)
  return provinces && { data: provinces.data.filter(({ name }) => plainLetters(name).includes(plainLetters(search))) }
}

export const areaFields = () => {
  // A stored area shows its country without them, but they also tell whether it has provinces.
  useCentralStore()
    .fetchCountries()
    .catch(() => {})
  return formFields([
    { key: 'name', type: 'text-locale', label: 'shared.name', rules: { required } },
    {
      key: 'country_code',
      type: 'select',
      label: 'shared.country',
      rules: { required },
      byValues: values => ({ changed: () => (values.state_id = null) }),
      select: {
        remote: true,
        eager: true,
        fetch: useCentralStore().fetchCountries,
        valueSourceName: 'country',
        model: 'country',
      },
    },
    {
      key: 'state_id',
      type: 'select',
      label: 'shared.province',
      byValues: values => ({ rules: stateRules(values) }),
      select: {
        remote: true,
        eager: true,
        fetch: findProvinces,
        fetchParams: ({ country }, _, { search }) => ({ country, search }),
        model: 'state',
      },
    },
  ])
}
