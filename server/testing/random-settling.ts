import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import type { Made, Tools } from './random-tools'

/**
 * Further operations of the random trade: what becomes of a debt until nothing is left of it. Everything comes back,
 * checks bounce, a discount is given on paying, and money goes in and out on account, also in another currency.
 */
export const settlingOperations = (tools: Tools) => {
  const { owner, base, chance, pick, figure, date, money, on, send, items, customers, parties, others, suppliers } =
    tools

  let ordered = 0
  const line = (more: object = {}) => {
    const item_id = pick(items).id
    const item = { item_id, itemizable_type: modelClass.item, itemizable_id: item_id, service_order_id: null }
    return { ...item, quantity: pick([1, 2, 3]), currency_price: figure(200, 3), tax_value: 14, ...more }
  }
  /** One item at two prices, and lines with the full tax, a lower one and none. */
  const mixedLines = () => {
    const first = line({ discount_value: pick([0, 7.5]) })
    return [
      first,
      { ...first, currency_price: figure(90), tax_value: pick([0, 14]) },
      line({ tax_value: pick([0, 5]) }),
    ]
  }
  const sale = () => ({
    ...money(),
    items: mixedLines(),
    payment_type: pick(['cash', 'installment', 'installment']),
    discount_type: 'percentage',
    tax_type: 'percentage',
    extra_tax: pick([null, 'supplies', 'services']),
  })
  const invoice = (more: object) => send('post', 'invoices', [], { invoice_date: date(), is_draft: false, ...more })

  const isOpenSale = ({ type, is_draft, is_canceled }: Made) => type === 'invoices' && !is_draft && !is_canceled
  const payable = ({ model_name, id }: Made) => ({ payable_type: model_name, payable_id: id })
  const giveBack = (sold: Made, lines: object[]) =>
    invoice({ ...sold, type: 'bounce_invoice', reference_id: sold.id, invoice_date: date(), items: lines })

  /** What somebody owes, or the company owes him, as his card says. */
  const balanceOf = async (kind: 'customers' | 'suppliers', id: number) =>
    (await owner.get(`modules/common/resources/${kind}/${id}/balance`)).body.data.balance
  /** Money on account that settles all of a balance or a part of it, in its currency or in another one. */
  const settle = async (kind: 'customers' | 'suppliers') => {
    const balance = await balanceOf(kind, pick(kind === 'customers' ? customers : suppliers).id)
    if (!balance?.total_amount) return undefined
    const isOwed = balance.total_amount > 0 === (kind === 'customers')
    const [owed, paid] = [money(balance.currency ?? base), money(chance(0.7) ? (balance.currency ?? base) : undefined)]
    const amount = (Math.abs(balance.total_amount) * owed.currency_rate) / paid.currency_rate / pick([1, 1, 2])
    return send('post', isOwed ? 'revenues' : 'expenses', [], {
      ...paid,
      ga_account_code: balance.code,
      paid_at: date(),
      amount: roundMoney(amount, paid.currency),
    })
  }
  /** Money that comes in and goes out again, such as a loan or an advance. */
  const lend = () =>
    send('post', pick(['revenues', 'expenses']), [], {
      ...money('USD'),
      ga_account_code: pick([...others, pick(parties)]),
      amount: pick([50, 100]),
      paid_at: date(),
    })

  return [
    () => {
      const { id, currency } = pick(customers)
      return invoice({ ...sale(), ...(currency && chance(0.7) && money(currency)), invoiceable_id: id })
    },
    () => invoice({ ...sale(), ...money('USD'), client_type: 'anonymous' }),
    // Its source tells the reports of a single order.
    () => send('post', 'orders', [], { ...sale(), customer_id: pick(customers).id, source: `S${++ordered}` }),
    // An invoice for less or more than was ordered.
    on(
      'orders',
      ({ id, customer_id, currency, items: [first, ...others] }) =>
        invoice({
          ...sale(),
          ...money(currency),
          sales_order_id: id,
          invoiceable_id: customer_id,
          items: [{ ...first, quantity: first.quantity + pick([-0.5, 0, 1]) }, ...others],
        }),
      ({ invoice_id }) => !invoice_id,
    ),
    // Everything comes back, or only one of several lines.
    on('invoices', sold => giveBack(sold, sold.items), isOpenSale),
    on('invoices', sold => giveBack(sold, [pick(sold.items)]), isOpenSale),
    // A check, which may bounce, and a discount on paying.
    on(
      'invoices',
      sold => {
        const check = { method: 'check', check_status: pick(['under_collect', 'collectable']) }
        const amount = roundMoney(sold.currency_total / pick([1, 4]), sold.currency)
        return send('post', 'revenues', [], { ...payable(sold), ...check, amount, paid_at: date() })
      },
      isOpenSale,
    ),
    on(
      'revenues',
      ({ id }) => send('post', 'revenues', ['cancel', id]),
      ({ method, canceled_at }) => method === 'check' && !canceled_at,
    ),
    on(
      'invoices',
      sold => {
        const amount = roundMoney(sold.currency_total, sold.currency)
        const discount = roundMoney(amount / 10, sold.currency)
        const done = { status: 'completed', pay_at: date(), completed_at: date() }
        return send('post', 'installments', [], { ...payable(sold), ...done, amount, discount })
      },
      isOpenSale,
    ),
    on(
      'installments',
      ({ id }) => send('put', 'installments', [id], { status: 'pending' }),
      ({ status }) => status === 'completed',
    ),
    () => settle('customers'),
    () => settle('suppliers'),
    lend,
    lend,
    // Goods go back to their supplier.
    on(
      'purchases',
      bought => send('post', 'purchaseReturns', [], { ...bought, start_date: date(), adv_payment_value: 0 }),
      ({ is_draft, canceled }) => !is_draft && !canceled,
    ),
  ]
}
