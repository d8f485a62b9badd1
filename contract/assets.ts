/**
 * Fixed choices for assets. Types derived from these tuples gain a member with each entry added,
 * while the states exist only as a type.
 */
export const assetCategories = [
  'buildings',
  'land',
  'vehicles',
  'machinery',
  'furniture',
  'computers',
  'other',
] as const

export const depreciationMethods = ['flat', 'percentage', 'prod_unit'] as const

export const assetOperationTypes = ['write_off', 'sell', 'reevaluate'] as const

export type AssetOperationType = (typeof assetOperationTypes)[number]
export type DepreciationMethod = (typeof depreciationMethods)[number]
export type AssetState = 'in_service' | 'written_off' | 'sold'
