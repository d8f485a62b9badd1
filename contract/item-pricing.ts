import type { PermissionKey } from './apps'
import { valueCasts } from './values'

interface PricedItem {
  price: number
  cost: number
  category_prices: { category_id: number; price: number }[]
}

export const categoryPriceOf = <Entry extends { category_id: number }>(
  item: { category_prices: Entry[] },
  category_id?: number | string | null,
) => item.category_prices.find(entry => entry.category_id === Number(category_id))

/** What a customer of this category pays. */
export const priceFor = (item: Omit<PricedItem, 'cost'>, category_id?: number | null) =>
  categoryPriceOf(item, category_id)?.price ?? item.price

/** What the seller earns of a line, before rounding: a part of its amount, or so much for each unit. */
export const commissionOn = (
  item: { commission_type: 'percentage' | 'flat'; commission_rate: number },
  line: { amount: number; quantity: number },
) => item.commission_rate * (item.commission_type === 'flat' ? line.quantity : line.amount / 100)

/** Whoever has to sell at the prices of items does not set them himself. */
export const isBoundToPrices = ({ isOwner, can }: { isOwner: boolean; can: (...keys: PermissionKey[]) => boolean }) =>
  !isOwner && can('common_strict_item_pricing') && !can('admin')

export const pricingChoices = {
  /** Whether a category's new price starts from its own or from the base price. */
  fund: ['self', 'base'],
  target: ['price', 'cost'],
  type: ['flat_amount', 'multiply'],
} as const

export type ItemPricingRule = { [Key in keyof typeof pricingChoices]: (typeof pricingChoices)[Key][number] } & {
  amount: number
}

/** What a rule makes of an item's price in one category, or without one of its base price. No price stays none. */
export const repriced = (item: PricedItem, rule: ItemPricingRule, category_id?: number) => {
  const current = !category_id || rule.fund === 'base' ? item.price : (categoryPriceOf(item, category_id)?.price ?? 0)
  const start = rule.target === 'cost' ? item.cost : current
  const next = rule.type === 'multiply' ? start * rule.amount : start + rule.amount
  return { current, next: current ? valueCasts.number(next) : 0 }
}
