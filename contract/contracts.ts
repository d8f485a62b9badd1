/** In the order in which they are offered. */
export const contractTypes = ['financing', 'marketing', 'real_estate_down_payment', 'general'] as const

export type ContractType = (typeof contractTypes)[number]

export const isAboutItems = (type?: string | null) => type === 'general'
/** Those of real estate. */
export const isAboutUnits = (type?: string | null) => type === 'marketing' || type === 'real_estate_down_payment'

/** A field without a type of contract belongs to all of them. */
export const fieldsOfContract = <Field extends { contract_type: string | null }>(
  fields: Field[],
  type?: string | null,
) => fields.filter(({ contract_type }) => !contract_type || contract_type === type)

/** A record keeps the value of a choice; people know it by its name. */
export const choiceName = (
  { options }: { options?: { selectable?: { key: string; value: string }[] } },
  kept: unknown,
) => options?.selectable?.find(({ value }) => value === kept)?.key ?? kept
