import { roundMoney, spreadMoney } from './money'
import { exactSum } from './values'

export const ecomProductTypes = ['digital', 'physical'] as const

export const ecomWeightTypes = ['lb', 'oz', 'g', 'kg'] as const
export const ecomDiscountTypes = ['flat', 'percentage'] as const

/** An order can change from each status to any other. */
export const ecomOrderStatuses = ['pending', 'completed', 'canceled'] as const
export type EComOrderStatus = (typeof ecomOrderStatuses)[number]

interface Priced {
  price: number
  sale_price?: number | null
  /** Without it, the sale never ends. */
  sale_ends_at?: Date | string | null
}

export const isOnSale = ({ price, sale_price, sale_ends_at }: Priced, at = new Date()) =>
  typeof sale_price === 'number' && sale_price < price && !(sale_ends_at && new Date(sale_ends_at) <= at)

/** The price that customers pay for one unit of a product. */
export const customerPrice = (product: Priced, at?: Date) =>
  isOnSale(product, at) ? product.sale_price! : product.price

/** The highest possible values of a coupon. */
export const mostDiscount = { flat: 999_999_999, percentage: 100 } as const

interface Scope {
  categories: (number | null)[]
  products: number[]
}

export interface CouponTerms {
  discount_type: keyof typeof mostDiscount
  discount_value: number
  discount_max?: number | null
  exclude_onsale: boolean
  included: Scope
  excluded: Scope
}

interface CouponLine {
  product_id: number
  category_id: number | null
  on_sale: boolean
  amount: number
}

const names = ({ categories, products }: Scope, line: CouponLine) =>
  products.includes(line.product_id) || (line.category_id !== null && categories.includes(line.category_id))

const takesPart = ({ included, excluded, exclude_onsale }: CouponTerms, line: CouponLine) => {
  const holdsForAll = !included.categories.length && !included.products.length
  return (holdsForAll || names(included, line)) && !names(excluded, line) && !(exclude_onsale && line.on_sale)
}

/** The discount of a coupon for each line of an order. Empty if the coupon is valid for none of them. */
export const couponDiscounts = (coupon: CouponTerms, lines: CouponLine[], currency: string) => {
  const taking = lines.map(line => (takesPart(coupon, line) ? line.amount : undefined))
  if (taking.every(amount => amount === undefined)) return
  const { discount_type, discount_value, discount_max } = coupon
  const subtotal = exactSum(taking)
  const wanted =
    discount_type === 'flat'
      ? discount_value
      : Math.min(roundMoney((subtotal * discount_value) / 100, currency), discount_max ?? Infinity)
  const weights = taking.map(amount => amount ?? 0)
  return spreadMoney(roundMoney(Math.min(wanted, subtotal), currency), weights, currency)
}
