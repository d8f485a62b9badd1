import { unitChoices, type ChoiceField } from '@contract/real-estates'
import { t } from '@/core/i18n'

interface Option {
  value: string
  label: string
  disabled?: boolean
}

/** A function, so that the texts are in the language of the moment. */
const listOf = (field: ChoiceField) => (): Option[] => {
  const { values, textOf } = unitChoices[field]
  return values.map(value => ({ value, label: t(textOf(value)) }))
}

export const realEstateParentTypeOptions = listOf('parent_type')
export const realEstateFinishingOptions = listOf('finishing_type')
export const realEstateLegalPositionOptions = listOf('legal_position')
export const realEstatePurposeOptions = listOf('purpose')
export const realEstateDirectionTypeOptions = listOf('direction_type')
export const realEstateViewOptions = listOf('view')
export const realEstateVillaTypeOptions = listOf('villa_type')
export const realEstateAvailabilityOptions = listOf('availability_status')
export const realEstateRentTypeOptions = listOf('rent_type')
export const realEstateRentTargetOptions = listOf('rent_target')
export const realEstateReconciliationOptions = listOf('reconciliation_type')
export const realEstateUnitTypeOptions = listOf('type')
export const realEstatePaymentTypeOptions = listOf('payment_type')

const floorWords: Record<string, string> = { basement: 'basement', 0: 'ground', roof: 'roof' }

/** `excluded` can contain "basement", "ground" and "roof", which leaves out these floors. */
export const realEstateFloorOptions = (excluded: string[] = []) =>
  listOf('floor1')().map(option => ({ ...option, disabled: excluded.includes(floorWords[option.value]) }))

/** The options of each field with fixed choices. */
export const optionsByField: Record<ChoiceField, () => Option[]> = {
  parent_type: realEstateParentTypeOptions,
  type: realEstateUnitTypeOptions,
  purpose: realEstatePurposeOptions,
  availability_status: realEstateAvailabilityOptions,
  payment_type: realEstatePaymentTypeOptions,
  finishing_type: realEstateFinishingOptions,
  legal_position: realEstateLegalPositionOptions,
  roof_legal_position: realEstateLegalPositionOptions,
  reconciliation_type: realEstateReconciliationOptions,
  direction_type: realEstateDirectionTypeOptions,
  view: realEstateViewOptions,
  villa_type: realEstateVillaTypeOptions,
  floor1: realEstateFloorOptions,
  // The second floor of a duplex is above the first, so it is never a basement.
  floor2: () => realEstateFloorOptions(['basement']),
  rent_type: realEstateRentTypeOptions,
  rent_target: realEstateRentTargetOptions,
}

/** The text for a stored value. */
export const choiceText = (field: ChoiceField, value?: string | null) =>
  value ? t(unitChoices[field].textOf(value)) : ''
