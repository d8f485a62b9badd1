/*
 * Links the record of a unit with the form that edits it. The form holds objects for project,
 * customer and area name, while a request carries ids and a plain name; readUnit and sentUnit
 * convert between these shapes. formFieldOf turns each shared field description into a form field.
 * The handlers of some fields write into the values object they were given, so callers must pass
 * the live values of the form and not a copy.
 */
import {
  areaNameGroup,
  choicesOf,
  contactFields,
  saleTypeText,
  unitLabel,
  type UnitField,
} from '@contract/real-estates'
import { required } from '@vuelidate/validators'
import type { CrudFormField, NameIn } from '@/components/form/fields'
import NamedRecordSelect from '@/components/select/NamedRecordSelect.vue'
import type { AnyRecord } from '@/core/crud'
import { t } from '@/core/i18n'
import type { FileEntry } from '@/core/stores/file-manager'
import { settingOf } from '@/core/stores/settings'
import CustomerSelect from '@/modules/customers/components/CustomerSelect.vue'
import RealEstateProjectSelect from './components/RealEstateProjectSelect.vue'
import { optionsByField } from './options'
import type { RealEstateItem } from './store'

/**
 * For example, zero('price', 'loading') gives { price: 0, loading: 0 }.
 */
const zero = (...names: string[]) => Object.fromEntries(names.map(name => [name, 0]))

/** The first values of a new unit. All other fields are empty. */
export const blankUnit = (): AnyRecord => ({
  type: 'flat',
  parent_type: 'project',
  is_rent: 0,
  payment_type: 'cash',
  availability_status: 'available',
  view: 'none',
  commission: '0',
  stock: 1,
  ...zero('price', 'offer_price', 'internal_area_price', 'outer_area_price', 'loading'),
  ...zero('area_size', 'internal_area_size', 'outer_area_size', 'roof_area_size', 'garden_size'),
  ...zero('rooms_count', 'toilets_count', 'levels_count'),
  ...zero('yearly_rent_price', 'yearly_rent_profit', 'rent_contract_period'),
  project: null,
  customer: null,
  area_name: null,
  custom: {},
  attachments: [] as FileEntry[],
})

/** A duplex always has two levels. */
const duplexLevels = (values: AnyRecord) => (values.type === 'duplex' ? { levels_count: 2 } : {})

/**
 * Prepares a stored unit for the form. The unit itself is not spread, so `usual` must bring all
 * fields not named here; it comes first so that the converted ones win. An area name 'North'
 * becomes { name: 'North' }, as its picker works with records. An array in custom becomes an empty
 * object, and an object is copied, so that setting a key does not change the record.
 */
export const readUnit = (unit: AnyRecord, usual: AnyRecord) => ({
  ...usual,
  is_rent: Number(unit.is_rent),
  area_name: unit.area_name ? { name: unit.area_name } : null,
  custom: Array.isArray(unit.custom) ? {} : { ...unit.custom },
  ...duplexLevels(unit),
})

/**
 * Takes the objects out of the values and sends ids instead: project { id: 7 } becomes project_id
 * 7. A cleared picker sends null, and a project_id still among the values is overwritten, since
 * these lines follow the spread. attachments must be an array, even if empty.
 */
export const sentUnit = ({ attachments, area_name, project, customer, ...values }: AnyRecord) => ({
  ...values,
  project_id: project?.id ?? null,
  customer_id: customer?.id ?? null,
  area_name: area_name?.name ?? null,
  attachments_ids: attachments.map(({ id }: FileEntry) => id),
})

/** These fill the form with what the owner's record and the project say about the unit. */
const takeOwner = (values: AnyRecord, customer?: AnyRecord | null) => {
  // Without a primary contact, as when the customer is cleared, the name and phone already in the
  // form stay.
  const contact = customer?.primary_contact
  if (contact) Object.assign(values, { holder_name: contact.name, holder_phone_number: contact.contact_phone?.value })
}
const takeProject = (values: AnyRecord, project: AnyRecord | null, keepsContacts: boolean) => {
  // Clearing the project keeps what an earlier one filled in.
  if (!project) return
  const { holder_name = null, owner_phone_number = null, area_name, area_number } = project
  // Skipped when the user may not keep contacts; formFieldOf disables the contact fields in that
  // case.
  if (keepsContacts) Object.assign(values, { holder_name, holder_phone_number: owner_phone_number })
  // The area name follows the project even when it has none, but the number changes only if the
  // project has one. A project with area_number '12' and no name sets null and 12.
  values.area_name = area_name ? { name: area_name } : null
  if (area_number) values.area_number = Number(area_number)
}

/**
 * Input type for each kind. Pairs that share a type, such as day and moment, are told apart in
 * formFieldOf, which adds the time picker, the currency and the like.
 */
const types = {
  number: 'number',
  money: 'number',
  flag: 'switch',
  day: 'date',
  moment: 'date',
  notes: 'textarea',
  text: 'text',
} as const

/** The shared description names the columns of the table. */
type FormFieldOfUnit = CrudFormField<NameIn<RealEstateItem>>

/** Fields with their own picker or list. */
const special = (key: string, values: AnyRecord, keepsContacts: boolean): Partial<FormFieldOfUnit> | undefined => {
  // Any other key gives undefined, which adds nothing when formFieldOf spreads it.
  switch (key) {
    case 'project_id':
      // The field moves from project_id to project, where the form holds the whole object that
      // takeProject reads.
      return {
        key: 'project',
        control: RealEstateProjectSelect,
        attributes: { clearable: true },
        changed: project => takeProject(values, project, keepsContacts),
      }
    case 'customer_id':
      return {
        key: 'customer',
        control: CustomerSelect,
        attributes: { clearable: true },
        changed: customer => takeOwner(values, customer),
      }
    case 'area_name':
      return { control: NamedRecordSelect, attributes: { group: areaNameGroup, clearable: true, fetchOnMount: true } }
    case 'parent_type':
      // Otherwise there would be two fields called "Type" side by side.
      return { label: 'real_estates.belongs_to' }
    case 'is_rent':
      // The options are the numbers 0 and 1, which is why readUnit converts is_rent to a number.
      return {
        type: 'select',
        clearable: false,
        select: { options: [0, 1].map(value => ({ value, label: t(saleTypeText(value)) })) },
      }
    case 'type':
      // Reads the type from the values, so the form must have written the new type before this
      // runs. Changing to another type than duplex leaves the number of levels as it is.
      return { changed: () => Object.assign(values, duplexLevels(values)) }
    case 'location':
      return { type: 'location' }
  }
}

/**
 * Phone numbers are set left to right, so that a leading plus sign and the digits keep their order
 * on a right-to-left page.
 */
const isPhone = (key: string) => key.includes('phone')

/** Makes a form field from the description that client and server share. */
export const formFieldOf = (field: UnitField, values: AnyRecord, keepsContacts: boolean): FormFieldOfUnit => {
  const { key, kind = 'text', unit } = field
  // A field with fixed choices becomes a select, whatever its kind. The options are made on each
  // call, in the current language.
  const options = choicesOf(key) && optionsByField[key as keyof typeof optionsByField]()
  // Later spreads win. A unit from the description replaces the app currency of a money field, and
  // special comes last so that it can change even the key, label and type.
  return {
    key: key as NameIn<RealEstateItem>,
    label: unitLabel(key),
    type: options ? 'select' : types[kind],
    ...(options && { select: { options }, clearable: !field.required }),
    ...((kind === 'number' || kind === 'money') && { min: 0 }),
    ...(kind === 'money' && { unit: settingOf('general.app_currency') }),
    ...(unit && { unit }),
    ...(kind === 'moment' && { date: { timePicker: true } }),
    ...(kind === 'notes' && { rows: 3, grid: 12 }),
    ...(isPhone(key) && { dir: 'ltr' as const }),
    ...(field.required && { rules: { required } }),
    ...((contactFields as readonly string[]).includes(key) && { disabled: !keepsContacts }),
    ...special(key, values, keepsContacts),
  }
}
