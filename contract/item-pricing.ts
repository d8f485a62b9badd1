import type { PermissionKey } from './apps'
import { roundMoney } from './money'
import { valueCasts } from './values'

/** The right end of the filter by price. Whatever is chosen up to it has no upper limit. */
export const priceRangeEnd = 100_000

interface PricedItem {
  price: number
  cost: number
  category_prices: { category_id: number; price: number }[]
}

export const categoryPriceOf = <Entry extends { category_id: number }>(
  item: { category_prices: Entry[] },
  category_id?: number | string | null,
) => item.category_prices.find(entry => entry.category_id === Number(category_id))

/** The price for customers of this category. */
export const priceFor = (item: Omit<PricedItem, 'cost'>, category_id?: number | null) =>
  categoryPriceOf(item, category_id)?.price ?? item.price

export interface RatedTerms {
  currency?: string | null
  currency_rate: number
}

/**
 * A price of the catalog, which is in the company's currency, in that of a document. 0 as long as its exchange rate is
 * unknown. What costs less than the smallest coin keeps its decimals.
 */
export const priceAtRate = (price: number, { currency, currency_rate: rate }: RatedTerms) =>
  rate === 1 ? price : rate > 0 ? roundMoney(price / rate, currency) || valueCasts.number(price / rate, 4) : 0

/** The seller's commission for a line, before rounding: a percentage of its amount, or an amount for each unit. */
export const commissionOn = (
  item: { commission_type: 'percentage' | 'flat'; commission_rate: number },
  line: { amount: number; quantity: number },
) => item.commission_rate * (item.commission_type === 'flat' ? line.quantity : line.amount / 100)

/** Whether somebody must sell at the prices of the items and cannot change them. */
export const isBoundToPrices = ({ isOwner, can }: { isOwner: boolean; can: (...keys: PermissionKey[]) => boolean }) =>
  !isOwner && can('common_strict_item_pricing') && !can('admin')

export const pricingChoices = {
  /** Whether the new price of a category is based on its present price or on the base price. */
  fund: ['self', 'base'],
  target: ['price', 'cost'],
  type: ['flat_amount', 'multiply'],
} as const

export type ItemPricingRule = { [Key in keyof typeof pricingChoices]: (typeof pricingChoices)[Key][number] } & {
  amount: number
}

/**
 * Applies a rule to an item's price in a category, or to its base price. An item without a price still has none
 * afterwards. Prices have the decimals of the company's currency.
 */
export const repriced = (item: PricedItem, rule: ItemPricingRule, currency: string, category_id?: number) => {
  const current = !category_id || rule.fund === 'base' ? item.price : (categoryPriceOf(item, category_id)?.price ?? 0)
  const start = rule.target === 'cost' ? item.cost : current
  const next = rule.type === 'multiply' ? start * rule.amount : start + rule.amount
  return { current, next: current ? roundMoney(next, currency) : 0 }
}

/** The fields that make a line of an order or another document a different one. All its other fields follow from these. */
export const termsOfLine = [
  'item_id',
  'itemizable_id',
  'name',
  'description',
  'quantity',
  'price',
  'currency_price',
  'discount_value',
  'tax_value',
  'tax_included',
]
