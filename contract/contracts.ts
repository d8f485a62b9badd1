/** In the order in which forms offer them. */
export const contractTypes = ['financing', 'marketing', 'real_estate_down_payment', 'general'] as const

export type ContractType = (typeof contractTypes)[number]

export const isAboutItems = (type?: string | null) => type === 'general'
/** Types of contracts that are about real estate units. */
export const isAboutUnits = (type?: string | null) => type === 'marketing' || type === 'real_estate_down_payment'

/** A field without a type belongs to contracts of every type. */
export const fieldsOfContract = <Field extends { contract_type: string | null }>(
  fields: Field[],
  type?: string | null,
) => fields.filter(({ contract_type }) => !contract_type || contract_type === type)

/** The name of a chosen value. Records store only the value. */
export const choiceName = (
  { options }: { options?: { selectable?: { key: string; value: string }[] } },
  kept: unknown,
) => options?.selectable?.find(({ value }) => value === kept)?.key ?? kept
