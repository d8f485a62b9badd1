/** The ways to receive or pay money. */
export const paymentMethods = [
  'cash',
  'check',
  'money_transfer',
  'deduction_taxes',
  'earned_discount',
  'other',
] as const
export type PaymentMethod = (typeof paymentMethods)[number]

export const expenseMethods = ['cash', 'check', 'money_transfer', 'other'] as const
export const expenseTypes = ['none', 'supplier_payment'] as const
export const checkStatuses = ['collectable', 'under_collect'] as const

/** Withheld taxes and discounts reduce a debt without any payment. */
export const movesMoney = (method?: string | null) => method !== 'deduction_taxes' && method !== 'earned_discount'

interface Settled {
  method?: string | null
  amount?: number | null
  discount?: number | null
}

/** Whether a customer's payment is nothing but discount or withheld tax. */
export const isForgiven = ({ method, amount, discount }: Settled) =>
  (amount ?? 0) > 0 && (!movesMoney(method) || (discount ?? 0) >= amount!)
