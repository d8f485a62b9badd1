/*
 * Builds the field definitions of the quotation form by section from the current values. Client
 * kind, type, status, currency and rate types decide which fields appear and how they look, so the
 * definitions must be built again when one of these changes. Some fields also write back: their
 * changed handlers alter the same values object, to fill in client data, overwrite the rates of
 * the lines or add a first line.
 */
import { quotationGroups, quotationRateTypes, quotationTypes } from '@contract/quotations'
import { email, required } from '@vuelidate/validators'
import { choiceField, formFields, type CrudFormField } from '@/components/form/fields'
import NumberInput from '@/components/form/NumberInput.vue'
import MemberSelect from '@/components/select/MemberSelect.vue'
import type { AnyRecord } from '@/core/crud'
import { extraTaxRateOptions } from '@/core/helpers/values'
import CustomerSelect from '@/modules/customers/components/CustomerSelect.vue'
import CrmQuotationNamePicker from './CrmQuotationNamePicker.vue'
import CrmQuotationProjectPicker from './CrmQuotationProjectPicker.vue'
import { clientOf, newLine, type QuotationValues } from './quotation-form'
import { customerQuotationStatusOptions } from './statuses'

/**
 * Looked up by the rate types of the contract, so a new type there needs a label here.
 */
const rateLabels = { no: 'shared.none', percentage: 'shared.percentage', flat_rate: 'shared.flat' }

/**
 * The key keeps its literal type instead of widening to string, so the result still tells which
 * field it is.
 */
const picker = <Name extends string>(
  key: Name,
  label: string,
  control: object,
  attributes?: AnyRecord,
): CrudFormField<Name> => ({
  key,
  label,
  attributes,
  control,
})

/** The type of a tax or discount, and its default value. The default is written into all lines. */
const rateFields = (values: QuotationValues, name: 'discount' | 'tax') => {
  const [type, key] = [values[`${name}_type`], `${name}_value` as const]
  // Each line has its own rate, and this replaces them all, including those typed on single lines:
  // with lines at 5 and 0, entering 14 sets both to 14. An emptied input gives null, which is
  // written as 0.
  const overrideItemsValues = (value: number | null) => {
    for (const entry of [values, ...values.items]) entry[key] = value ?? 0
  }
  const kinds = quotationRateTypes.map(value => ({ value, label: rateLabels[value] }))
  // A percentage ends at 100, while a flat rate has no upper limit and shows the currency of the
  // quotation.
  const unit = type === 'percentage' ? { max: 100, unit: '%' } : { unit: values.currency }
  return formFields([
    // When the type changes, the old value is cleared, because a percentage is not an amount.
    {
      ...choiceField(`${name}_type`, `shared.${name}_type`, kinds),
      // Here type is still the kind from when the fields were built, so choosing the same kind
      // again keeps the rates.
      changed: kind => kind !== type && overrideItemsValues(0),
    },
    {
      ...picker(key, `shared.${key}`, NumberInput, { min: 0, ...unit }),
      hidden: type === 'no',
      changed: overrideItemsValues,
    },
  ])
}

/** The simple fields of the form by section. */
export const quotationFields = (values: QuotationValues) => {
  const { is_customer, type, status, currency } = values
  const client = is_customer
    ? formFields([
        {
          ...picker('customer', 'shared.customer', CustomerSelect, { preload: true }),
          rules: { required },
          // Overwrites contacts, name, email, phone and address, also where they were edited by
          // hand. A null customer empties them.
          changed: customer => Object.assign(values, clientOf(customer)),
        },
      ])
    : formFields([
        { key: 'client_name', label: 'shared.client_name', rules: { required } },
        { key: 'client_email', label: 'shared.email', dir: 'ltr', rules: { email } },
        { key: 'client_address', label: 'shared.address' },
      ])
  // The key also selects the group of names, so only keys of quotationGroups are accepted.
  const named = <Name extends keyof typeof quotationGroups>(key: Name, label: string, title: string) =>
    picker(key, label, CrmQuotationNamePicker, { group: quotationGroups[key], title })
  const types = quotationTypes.map(value => ({ value, label: `crm.quotation_type_${value}` }))
  // With items the price is the total of the lines, so only the rates are entered. For other types
  // it is typed and required.
  const priced =
    type === 'items'
      ? formFields([
          ...rateFields(values, 'discount'),
          ...rateFields(values, 'tax'),
          { key: 'extra_tax', label: 'shared.extra_tax', type: 'select', select: { options: extraTaxRateOptions() } },
        ])
      : formFields([
          { ...picker('price', 'shared.price', NumberInput, { min: 0, unit: currency }), rules: { required } },
        ])

  return {
    client,
    head: formFields([
      picker('project', 'crm.project', CrmQuotationProjectPicker),
      picker('member', 'shared.member', MemberSelect, { preload: true }),
      picker('participants', 'shared.participants', MemberSelect, { multiple: true, preload: true }),
      { key: 'due_date', label: 'shared.expiration_date', type: 'date', rules: { required } },
      { ...choiceField('status', 'shared.status', customerQuotationStatusOptions), rules: { required } },
      {
        ...named('refuse_reason', 'crm.quotation_refuse_reason', 'crm.customer_quotation_refuse_reasons'),
        hidden: status !== 'refused',
      },
      named('tag', 'shared.tag', 'shared.tags'),
      { key: 'po', label: 'invoices.po' },
    ]),
    type: formFields([
      {
        ...choiceField('type', 'shared.type', types),
        // Adds a first line with the current default rates, but only to an empty list, so lines
        // entered before are kept.
        changed: chosen => chosen === 'items' && !values.items.length && values.items.push(newLine(values)),
      },
    ]),
    priced,
    remarks: formFields([
      { key: 'terms', label: 'crm.terms', type: 'text-locale', rows: 2 },
      { key: 'notes', label: 'shared.notes', type: 'text-locale', rows: 2 },
    ]),
  }
}
