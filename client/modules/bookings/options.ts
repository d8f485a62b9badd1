import { entityTypes, mostFloors, nameOfFloor, propertyTypes, reservationStatuses } from '@contract/bookings'
import { t } from '@/core/i18n'
import type { Property } from './store'

const labelled = <Value extends string>(values: readonly Value[], prefix: string) =>
  values.map(value => ({ value, label: `pbs.${prefix}_${value}` }))

export const propertyTypeOptions = labelled(propertyTypes, 'property_type')
export const entityTypeOptions = labelled(entityTypes, 'entity_type')
export const statusOptions = labelled(reservationStatuses, 'reservation_status')

type Floors = Pick<Property, 'floors' | 'floor_names'>

/** The floors of a property for forms and lists. A floor without a name is shown by its number. */
export const floorOptions = (property?: Floors | null, unnamed = (floor: number) => String(floor)) =>
  Array.from({ length: Math.min(property?.floors ?? 0, mostFloors) }, (_, index) => ({
    value: index + 1,
    label: nameOfFloor(property, index + 1) ?? unnamed(index + 1),
  }))

/** The same for plans, where a floor without a name is "Floor 3". */
export const planFloorOptions = (property: Floors) => floorOptions(property, floor => `${t('pbs.floor')} ${floor}`)
