import { required } from '@vuelidate/validators'
import { useCentralStore } from '@/core/stores/central'

/** The rules of a field for a province, which some countries, such as Hong Kong, do not have. */
export const stateRules = ({ country_code }: { country_code?: string | null }) =>
  useCentralStore().hasStates(country_code) ? { required } : {}
