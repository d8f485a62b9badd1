/*
 * Builds the variables of quotation templates as objects, unlike the encoded texts for contracts.
 * Short lists of words are expanded to full paths, each path gets its datatype, and one table
 * variable for the items closes the list. The tenant's columns become further choices of that
 * table, not variables of their own.
 */
import type { TemplateVariable } from './tags'

/** A column that a tenant has added to the items of quotations. */
export interface QuotationExtraColumn {
  /**
   * The key of the column's value within `extra_data` of an item.
   */
  id: number | string
  name: string
}

/**
 * Turns `member.` and `name id` into `member.name` and `member.id`. An empty prefix leaves the
 * paths as they are.
 */
const under = (prefix: string, paths: string) => paths.split(' ').map(path => prefix + path)

const paths = [
  ...under('', 'id price total status client_name client_email client_phone client_address due_date created_at'),
  ...under('', 'tax_amount currency discount_amount signature'),
  ...under('primary_contact.', 'name job_title contact_phone.value email'),
  ...under('member.', 'name id'),
  ...under('project.', 'name area.locale_name owner_name consultant_name notes'),
  ...under('', 'terms.ar terms.en notes.ar notes.en'),
  ...under('_settings.invoices.', 'issuer_name phone_number issuer_address issuer_email issuer_postal_code'),
  ...under('customer.', 'company_name website cost notes referral country_code profession rating marketing_provider'),
  ...under('customer.', 'client_code record_number tax_card_number class national_id campaign_name birthday'),
  ...under('customer.', 'member.user.name'),
  ...under('customer.primary_contact.', 'name job_title contact_phone.value email'),
]

/**
 * Paths that are missing here are `text`, which is split into paragraphs at line breaks. `file`
 * makes the merge look for a picture in the record's files, in the collection named like the path.
 */
const datatypes: Record<string, string> = {
  due_date: 'datetime',
  created_at: 'datetime',
  signature: 'file',
  'customer.birthday': 'date',
}

const itemColumns = under(
  '',
  'image index id name description quantity price cost total_price tax_amount discount_amount code unit_capacity unit_amount',
)

/** The variables for templates of customer quotations. */
export const getPrintableTemplateVariables = (extraColumns?: QuotationExtraColumn[] | null): TemplateVariable[] => [
  ...paths.map(path => ({ path, datatype: datatypes[path] ?? 'text' })),
  {
    path: 'items',
    datatype: 'table',
    options: {
      params: [...itemColumns, ...(extraColumns ?? []).map(({ id, name }) => `${name}~~~extra_data~~~${id}`)],
      // What the goods have cost is no business of the customer, unless somebody ticks it.
      active_params: ['id', 'name', 'description', 'quantity', 'price', 'total_price'],
      style: {},
    },
  },
]
