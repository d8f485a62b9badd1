import { roundMoney, spreadMoney } from '@contract/money'
import { groupsOf } from '@contract/groups'
import { exactSum } from '@contract/values'

/** The quantity of something that one of an order's goods has used. */
export interface Used {
  good_id: number
  quantity: number
}
type UsedMaterial = Used & { item_id: number }
type UsedOverhead = Used & { overhead_id: number; unit_cost: number }

/** What an order has to pay for each overhead, rounded once. */
export const chargedOverheads = (used: UsedOverhead[], currency: string) =>
  [...groupsOf(used, ({ overhead_id }) => overhead_id)].map(([overhead_id, parts]) => ({
    overhead_id,
    parts,
    amount: roundMoney(exactSum(parts.map(({ quantity, unit_cost }) => quantity * unit_cost)), currency),
  }))

/**
 * The value of an order's goods: the materials at their value when they left the stock, plus the overheads. What
 * several goods have used is divided among them by quantity; the last one gets the remainder.
 */
export const worthsOfGoods = (
  materials: UsedMaterial[],
  overheads: UsedOverhead[],
  valueOf: (item_id: number) => number,
  currency: string,
) => {
  const borne = new Map<number, number[]>()
  const share = (amount: number, parts: Used[]) =>
    spreadMoney(
      amount,
      parts.map(({ quantity }) => quantity),
      currency,
    ).forEach((part, index) => {
      const { good_id } = parts[index]
      borne.set(good_id, [...(borne.get(good_id) ?? []), part])
    })
  for (const [item_id, parts] of groupsOf(materials, used => used.item_id)) share(valueOf(item_id), parts)
  for (const { amount, parts } of chargedOverheads(overheads, currency)) share(amount, parts)
  return new Map([...borne].map(([good_id, parts]) => [good_id, exactSum(parts)]))
}
