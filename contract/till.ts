import { roundMoney } from './money'
import { exactSum, numberOrZero, valueCasts } from './values'

export const posOrderTypes = ['in_house', 'takeaway', 'delivery'] as const
export type PosOrderType = (typeof posOrderTypes)[number]

/** In the order in which an order passes them, with the colors of their badges. */
export const posStatusColors = {
  pending: 'light',
  preparing: 'info',
  finished: 'success',
  handed: 'dark',
  delivered: 'primary',
  declined: 'warning',
  canceled: 'danger',
} as const
export type PosOrderStatus = keyof typeof posStatusColors
export const posOrderStatuses = Object.keys(posStatusColors) as [PosOrderStatus, ...PosOrderStatus[]]

/** An order that is neither canceled nor declined is a sale: it was paid, and its goods have left the stock. */
export const isLiveOrder = (status: PosOrderStatus) => status !== 'canceled' && status !== 'declined'

/** Statuses in which the kitchen still has work to do. */
export const unfinished: PosOrderStatus[] = ['pending', 'preparing']

/** The next status of an order on the board of the kitchen, and on that of the drivers. */
export const boardMoves: Record<'kds' | 'dms', Partial<Record<PosOrderStatus, PosOrderStatus[]>>> = {
  kds: { pending: ['preparing', 'canceled'], preparing: ['finished', 'canceled'] },
  dms: { handed: ['delivered', 'declined', 'canceled'] },
}

/** After this number of seconds, the card of an order changes its color. */
export const prepareSeconds = 900

export const posDiscountTypes = ['none', 'flat', 'percentage'] as const
export type PosDiscountType = (typeof posDiscountTypes)[number]

/** The values that a cashier enters for a line. */
export interface PosEntry {
  price: number
  quantity: number
  discount_type: PosDiscountType
  /** The discount on the whole line. */
  discount_value: number
}

const toThree = (amount: number) => valueCasts.number(amount, 3) || 0

/** Not rounded, except for tiny errors of binary fractions. Rounding twice could give a wrong cent. */
export const posLineAmounts = ({ price, quantity, discount_type, discount_value }: PosEntry) => {
  const amount = valueCasts.number(price * quantity, 9)
  const discounts = { none: 0, flat: discount_value, percentage: (amount * discount_value) / 100 }
  return { amount, discount_amount: Math.min(amount, valueCasts.number(discounts[discount_type], 9)) }
}

interface PosSale {
  products: { amount: number; discount_amount?: number | null }[]
  delivery_type: PosOrderType
  delivery_cost: number
  paid_amount: number
}

/** In the form of the settings: texts, or undefined. */
interface PosRates {
  services_rate?: unknown
  vat_rate?: unknown
}

const netOf = ({ amount, discount_amount }: PosSale['products'][0]) => amount - (discount_amount ?? 0)

/**
 * An order's totals, for the checkout and for the server. Service charge, tax and total are each rounded once to what
 * can be paid. There is no tax on the service charge or on the delivery.
 */
export const posOrderTotals = (sale: PosSale, rates: PosRates, currency: string) => {
  const { products, delivery_type, paid_amount } = sale
  const services_rate = delivery_type === 'in_house' ? numberOrZero(rates.services_rate) : 0
  const tax_value = numberOrZero(rates.vat_rate)
  const delivery_cost = delivery_type === 'delivery' ? roundMoney(sale.delivery_cost, currency) : 0
  const net = products.reduce((sum, line) => sum + netOf(line), 0)
  const [services, tax] = [services_rate, tax_value].map(rate => (net * rate) / 100)
  const total = roundMoney(net + services + tax + delivery_cost, currency)
  return {
    subtotal: toThree(exactSum(products.map(({ amount }) => amount))),
    discount_amount: toThree(exactSum(products.map(line => line.discount_amount))),
    net: toThree(net),
    services_rate,
    services_amount: roundMoney(services, currency),
    tax_value,
    tax_amount: roundMoney(tax, currency),
    delivery_cost,
    total,
    change_amount: toThree(paid_amount - total),
  }
}

type PosTotals = Pick<ReturnType<typeof posOrderTotals>, 'total' | 'tax_amount' | 'services_amount' | 'delivery_cost'>

/**
 * The net amount of each line for reports, rounded to cents. Together they are the order's total without tax, service
 * charge and delivery.
 */
export const posLineNets = (products: PosSale['products'], totals: PosTotals, currency: string) => {
  const { total, tax_amount, services_amount, delivery_cost } = totals
  const net = exactSum([total, -tax_amount, -services_amount, -delivery_cost])
  let [sum, given] = [0, 0]
  return products.map((line, index) => {
    sum += netOf(line)
    const upToHere = index === products.length - 1 ? net : roundMoney(sum, currency)
    const share = roundMoney(upToHere - given, currency)
    given = upToHere
    return share
  })
}
