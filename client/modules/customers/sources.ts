/*
 * Turns the marketing sources of the contract into choices with a label in the current language.
 * Labels are worked out at each call.
 */
import { marketingSources } from '@contract/crm'
import { t } from '@/core/i18n'

/**
 * The keys must match the stored names exactly, also in case: 'Email' is found, 'email' is not.
 */
const plainWords = new Map<string, string>([
  ['Public Relations', 'shared.marketing_source_public_relations'],
  ['Email', 'shared.marketing_source_email'],
  ['SMS', 'shared.marketing_source_sms'],
  ['Website', 'shared.marketing_source_website'],
  ['Direct Marketing', 'shared.marketing_source_direct_marketing'],
  ['Sales Group', 'shared.marketing_source_sales_group'],
  ['Workshop', 'shared.marketing_source_workshop'],
  ['Showrooms/Store', 'shared.marketing_source_showrooms_store'],
  ['Contracts', 'shared.marketing_source_contracts'],
  ['Invitation', 'shared.marketing_source_invitation'],
  ['Recommendation', 'shared.marketing_source_recommendation'],
  ['Hotline', 'shared.marketing_source_hotline'],
  ['Other', 'shared.marketing_source_other'],
])

/** The name of a marketing source. Normal words are translated, and all other names are shown as they are stored. */
export const sourceLabel = (source?: string | null) => t(plainWords.get(source ?? '') ?? source)

/**
 * The value stays the contract's own name, so the language changes only the label.
 */
export const sourceOptions = () => marketingSources.map(value => ({ value, label: sourceLabel(value) }))
