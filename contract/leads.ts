/** The largest distance between the first and last id of a range of leads. */
export const widestLeadRange = 500

export const leadCampaignGroup = 'crm_lead-campaign_name'

/** Why a lead cannot become a customer: another one has this number or this name, or the form would refuse him. */
export interface LeadDuplicate {
  lead_id: number
  contact_phone?: string
  company?: string
  /** What the form would say about him. */
  faults?: string
}

/** Columns of a spreadsheet of leads, besides the company and its phone numbers. */
// prettier-ignore
export const leadSheetColumns = [
  'contact_name', 'contact_email', 'job_title', 'status', 'company_sub_status', 'tags', 'items', 'member',
  'industry', 'country', 'province', 'area', 'address', 'referral', 'costing_type', 'cost', 'marketing_provider',
  'campaign', 'client_code', 'record_number', 'tax_card_number', 'gender', 'birthday', 'notes',
] as const
