/*
 * Describes the customer form as groups of fields, keeps dependent values consistent while
 * somebody edits, and converts between a customer's record and the form's values.
 * `customerFormFields` reads the current values, so it has to run again when a country, status or
 * kind changes, or the finer choices would not follow. `clearWhatLiesBelow` then removes finer
 * values that no longer fit. `customerValues` prepares a record for the form, and
 * `customerPayload` turns the form's values into a request, using `companyPayload` for the part
 * that leads share.
 */
import { costingTypes, marketingSources } from '@contract/crm'
import { companyStates, genders, namedRecordGroups, studentStages } from '@contract/customers'
import type { Customer } from '@server/modules/customers/record'
import { required } from '@vuelidate/validators'
import { watch } from 'vue'
import { filled, type CrudFormField, type NameIn } from '@/components/form/fields'
import { useUieFlags } from '@/components/interface-flags/use-uie-flags'
import AreaSelect from '@/components/select/AreaSelect.vue'
import CountrySelectV2 from '@/components/select/CountrySelectV2.vue'
import CurrencySelect from '@/components/select/CurrencySelect.vue'
import MemberSelect from '@/components/select/MemberSelect.vue'
import StateSelectV2 from '@/components/select/StateSelectV2.vue'
import type { AnyRecord } from '@/core/crud'
import { localName, t } from '@/core/i18n'
import { useSettingsStore } from '@/core/stores/settings'
import type { CustomerClass } from '@/core/stores/shared-resources'
import { useTenantStore } from '@/core/stores/tenant'
import CustomerCategorySelect from './components/CustomerCategorySelect.vue'
import CustomerIndustrySelect from './components/CustomerIndustrySelect.vue'
import CustomerNameField from './components/CustomerNameField.vue'
import CustomerRating from './components/CustomerRating.vue'
import CustomerTagsField from './components/CustomerTagsField.vue'
import { contactsPayload } from './contacts'
import { enabledRoots, rootLabel } from './labels'
import { sourceLabel } from './sources'

/** Students have some more. */
export type CustomerFieldName = NameIn<Customer> | 'stage' | 'is_working'

/**
 * The two flags only describe what a company may configure. Whoever draws the form has to look up
 * `flag` to hide the field.
 */
export interface CustomerFormField extends CrudFormField<CustomerFieldName> {
  /** The key under which a company hides the field. */
  flag?: string
  /** The company can also make it required. */
  requirable?: boolean
}

/**
 * `statuses` and `kinds` are flat lists that hold main and finer classes together, told apart by
 * `parent_id`.
 */
interface CustomerFormState {
  values: AnyRecord
  statuses: CustomerClass[]
  kinds: CustomerClass[]
  locationLocked: boolean
}

/**
 * The labels are made when the fields are built, so `labelOf` has to return finished text or
 * whatever the select can display. The result has no key and can be spread into a field with any
 * name.
 */
const choice = (values: readonly string[], labelOf: (value: string) => string): Partial<CrudFormField<never>> => ({
  type: 'select',
  clearable: false,
  select: { options: values.map(value => ({ value, label: labelOf(value) })), filterable: true },
})

/**
 * Lists the classes directly below one parent, by strict comparison. With class 1 (`parent_id`
 * null) and class 2 (`parent_id` 1), a `below` of null offers class 1, a `below` of 1 offers class
 * 2, and undefined offers neither.
 */
const classChoice = (all: CustomerClass[], below: number | null | undefined): Partial<CrudFormField<never>> => ({
  type: 'select',
  select: {
    filterable: true,
    options: all
      .filter(({ parent_id }) => parent_id === below)
      .map(({ id, name }) => ({ value: id, label: localName(name) })),
  },
})

const picker = (control: object, attributes?: AnyRecord) => ({ control, attributes })

/**
 * The key also selects the group of names that the field draws on, so only keys of
 * `namedRecordGroups` are accepted.
 */
const named = <Name extends keyof typeof namedRecordGroups>(key: Name, label: string): CrudFormField<Name> => ({
  key,
  label,
  ...picker(CustomerNameField, { group: namedRecordGroups[key], title: label }),
})

/** Named here too, because it is shown before the industries are loaded. */
const generalIndustry = { en: 'General industry', ar: 'صناعة عامه' }

/**
 * Spread into a field, it replaces the field's other `rules` instead of adding to them.
 */
const needed = { rules: { required } }
const amount = { type: 'number', min: 0, defaultValue: 0 } as const

/**
 * The flag follows from the key: `website` gets `customer-website`. Renaming a key therefore also
 * changes the flag under which companies have hidden the field.
 */
const hideable = (field: CrudFormField<CustomerFieldName>): CustomerFormField => ({
  ...field,
  flag: `customer-${field.key}`,
})

/**
 * The name is given separately because some flags differ from the key: the field `kind_id` has the
 * flag `customer-customer_kind`. The rule is decided when the fields are built, so a changed flag
 * takes effect at the next build.
 */
const requirable = (name: string, field: CrudFormField<CustomerFieldName>): CustomerFormField => {
  const flag = `customer-${name}`
  const { uieFlagged } = useUieFlags()
  // A hidden field cannot be required, because nobody could fill it in.
  return { ...field, flag, requirable: true, ...(uieFlagged(flag, 'required') && !uieFlagged(flag) && needed) }
}

/** The fields by their place in the form. Those for new customers come first, before and after the contacts. */
export const customerFormFields = ({ values, statuses, kinds, locationLocked }: CustomerFormState) => {
  // The chosen country narrows the cities, and country and city together narrow the areas. An
  // empty status or kind is passed on as undefined, because null would offer the main classes
  // again as their own finer ones.
  const { country_code, state_id, status_id, kind_id } = values
  // With a single root there is nothing to choose, so `root_type` is hidden and its default,
  // "customer", applies.
  const roots = enabledRoots()
  // Without the `lms` app, both student fields are hidden, and `stage` also loses its `required`
  // rule, which nobody could see or satisfy.
  const teaches = useTenantStore().$hasApps('lms')
  // `satisfies` checks every field and still keeps the exact names of the groups, so a misspelled
  // group fails to compile where it is used.
  return {
    head: [
      { key: 'company_name', label: 'shared.company_name', ...needed },
      { key: 'status_id', label: 'shared.status', ...classChoice(statuses, null), ...needed },
      {
        key: 'sub_status_id',
        label: 'shared.company_sub_status',
        ...classChoice(statuses, status_id ?? undefined),
        ...needed,
      },
    ],
    basic: [
      { key: 'country_code', label: 'shared.country', ...picker(CountrySelectV2), ...needed },
      hideable({
        key: 'state_id',
        label: 'shared.city',
        ...picker(StateSelectV2, { country_id: country_code, clearable: true }),
      }),
      requirable('area', {
        key: 'area',
        label: 'shared.area',
        ...picker(AreaSelect, { country_code, state_id, preload: true, clearable: true }),
      }),
      { key: 'referral', label: 'shared.referral', ...choice(marketingSources, sourceLabel), ...needed },
      hideable({ key: 'member', label: 'team.member', ...picker(MemberSelect, { preload: true, clearable: true }) }),
      hideable({ key: 'category_id', label: 'shared.customer_category', ...picker(CustomerCategorySelect) }),
      {
        key: 'root_type',
        label: 'shared.customer_root_type',
        ...choice(roots, root => t(rootLabel(root))),
        defaultValue: 'customer',
        hidden: roots.length < 2,
        ...needed,
      },
    ],
    details: [
      {
        key: 'company_state',
        label: 'shared.company_state',
        ...choice(companyStates, state => t(`shared.company_state_${state}`)),
        defaultValue: 'active',
        ...needed,
      },
      requirable('customer_kind', { key: 'kind_id', label: 'shared.customer_kind', ...classChoice(kinds, null) }),
      requirable('customer_sub_kind', {
        key: 'sub_kind_id',
        label: 'shared.customer_sub_kind',
        ...classChoice(kinds, kind_id ?? undefined),
      }),
      {
        key: 'industry',
        label: 'shared.industry',
        ...picker(CustomerIndustrySelect),
        defaultValue: { id: 1, name: localName(generalIndustry) },
        ...needed,
      },
      hideable({ key: 'tags', label: 'shared.tags', ...picker(CustomerTagsField), defaultValue: [] }),
      hideable({ key: 'website', label: 'shared.website', dir: 'ltr' }),
      hideable({ key: 'address', label: 'shared.address', grid: { md: 8 } }),
      hideable({ key: 'location', label: 'shared.location', type: 'location', disabled: locationLocked }),
      {
        key: 'gender',
        label: 'shared.gender',
        ...choice(genders, gender => t(`shared.${gender}`)),
        defaultValue: 'none',
        ...needed,
      },
      hideable({ key: 'birthday', label: 'shared.birthday', type: 'date' }),
      hideable({ key: 'profession', label: 'shared.profession' }),
      {
        key: 'stage',
        label: 'lms.student_stage',
        ...choice(studentStages, stage => t(`lms.student_stage_${stage}`)),
        defaultValue: 'pending',
        hidden: !teaches,
        ...(teaches && needed),
      },
      hideable({
        key: 'is_working',
        label: 'lms.working_state',
        type: 'switch',
        defaultValue: false,
        hidden: !teaches,
      }),
      hideable({ key: 'notes', label: 'shared.notes', type: 'textarea', rows: 3, grid: 12 }),
    ],
    marketing: [
      hideable({
        key: 'costing_type',
        label: 'shared.costing_type',
        ...choice(costingTypes, type => t(`shared.costing_${type}`)),
        defaultValue: 'organic',
      }),
      { key: 'cost', label: 'shared.cost', ...amount, ...needed },
      hideable({ key: 'rating', label: 'shared.rating', ...picker(CustomerRating) }),
      hideable(named('marketing_provider', 'shared.marketing_provider')),
      hideable(named('campaign_name', 'shared.campaign')),
      requirable('brick_name', named('brick_name', 'shared.brick_name')),
      hideable(named('class', 'shared.customer_class')),
      hideable(named('adoption_class', 'shared.customer_adoption_class')),
    ],
    credit: [
      hideable({ key: 'client_code', label: 'shared.client_code' }),
      hideable({ key: 'record_number', label: 'shared.record_number' }),
      hideable({ key: 'tax_card_number', label: 'shared.tax_card_number' }),
      hideable({ key: 'national_id', label: 'shared.national_id' }),
      hideable({ key: 'payment_amount_limit', label: 'shared.payment_amount_limit', ...amount }),
      hideable({ key: 'payment_amount_extend', label: 'shared.payment_amount_extend', ...amount }),
      {
        key: 'currency',
        label: 'shared.currency',
        ...picker(CurrencySelect),
        defaultValue: useSettingsStore().currency,
        ...needed,
      },
      hideable({ key: 'payment_days_limit', label: 'shared.payment_days_limit', ...amount }),
      hideable({ key: 'payment_days_extend', label: 'shared.payment_days_extend', ...amount }),
    ],
  } satisfies Record<string, CustomerFormField[]>
}

/**
 * Each key is the value above, each entry the one that depends on it. Country, city and area form
 * a chain: clearing the city counts as a change of the city, so its own watcher clears the area
 * next.
 */
const clearedWith = { status_id: 'sub_status_id', kind_id: 'sub_kind_id', country_code: 'state_id', state_id: 'area' }

/**
 * When a value changes, the detailed value below it is cleared. A loaded record brings both, so nothing is cleared
 * then.
 */
export const clearWhatLiesBelow = (form: { values: AnyRecord }) => {
  // Call it synchronously during a component's setup, so that Vue stops the watchers together with
  // the component.
  for (const [key, below] of Object.entries(clearedWith))
    watch(
      () => [form.values[key], form.values[below]],
      ([chosen, finer], [former, formerFiner]) => {
        // A first choice clears nothing, because `former` is empty. If status 1 becomes 2 while
        // sub-status 7 stays, the 7 is cleared. If 7 becomes 9 in the same update, as when a
        // record is loaded, the 9 stays. Watching both values together is what makes this
        // distinction possible.
        if (former && chosen !== former && finer === formerFiner) form.values[below] = null
      },
    )
}

/**
 * The student values are lifted out of `lms`, because the fields `stage` and `is_working` are at
 * the top level; `customerPayload` puts them back. `custom` is copied, so that setting a custom
 * value does not change the loaded record, and it is an empty object if the customer has none.
 */
export const customerValues = (customer: AnyRecord, usual: AnyRecord): AnyRecord => ({
  ...filled(usual),
  ...customer.lms,
  custom: { ...customer.custom },
})

/** The common part of what customers and leads send. */
export const companyPayload = ({ area, industry, tags, contacts, ...rest }: AnyRecord) => ({
  ...rest,
  area_id: area?.id ?? null,
  industry_id: industry?.id,
  tags: (tags ?? []).map(({ name }: { name: string }) => name),
  contacts: contactsPayload(contacts),
})

/**
 * `contacts` must be a list, even an empty one, because it is mapped without a check. A missing
 * member or area is sent as null, and missing tags become an empty list.
 */
export const customerPayload = ({ member, stage, is_working, ...rest }: AnyRecord) => ({
  ...companyPayload(rest),
  member_id: member?.id ?? null,
  lms: { stage, is_working },
})
