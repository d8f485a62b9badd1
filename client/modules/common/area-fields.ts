/*
 * Describes the fields of the form for an area. The province depends on the chosen country, both
 * in its choices and in whether it is required.
 */
import { required } from '@vuelidate/validators'
import { formFields } from '@/components/form/fields'
import CountrySelectV2 from '@/components/select/CountrySelectV2.vue'
import { stateRules } from '@/components/select/state-rules'
import StateSelectV2 from '@/components/select/StateSelectV2.vue'

export const areaFields = () =>
  formFields([
    { key: 'name', type: 'text-locale', label: 'shared.name', rules: { required } },
    {
      key: 'country_code',
      label: 'shared.country',
      control: CountrySelectV2,
      rules: { required },
      // A province of the former country would not fit the new one, so it is cleared.
      byValues: values => ({ changed: () => (values.state_id = null) }),
    },
    {
      key: 'state_id',
      label: 'shared.province',
      control: StateSelectV2,
      // Derived from the current values, so rules and choices follow the country.
      byValues: values => ({
        rules: stateRules(values),
        attributes: { country_id: values.country_code, placeholder: 'shared.type_to_search' },
      }),
    },
  ])
