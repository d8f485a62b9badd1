/*
 * Builds a list of operations that offer, order, sell, collect, return and change sales documents
 * on random terms. Nothing is sent while the list is built: each entry is a function that draws
 * its values when it is called. `send` keeps the records of accepted answers in `made`, and `on`
 * later hands one of them to an operation that pays, returns or changes it. All values come from
 * the helpers in `tools`, so these operations share the random numbers of the whole trade.
 */
import { modelClass } from '@contract/models'
import { roundMoney, sumMoney } from '@contract/money'
import type { Tools } from './random-tools'
import { upload } from './spreadsheets'

const day = 86_400_000

/** Further operations of the random trade: everything from an offer to the last payment. */
export const sellingOperations = (tools: Tools) => {
  const { made, chance, pick, some, figure, date, money, method, on, send, soldLine, customers, parties } = tools
  // Returns are posted as `invoices` too and land in the same map, so the type has to be checked,
  // or a return would be paid and returned like a sale.
  const isOpenSale = ({ type, is_draft, is_canceled }: any) => type === 'invoices' && !is_draft && !is_canceled
  const payable = ({ model_name, id }: any) => ({ payable_type: model_name, payable_id: id })
  // Falls back only when `currency_total` is null or undefined, so a total of 0 stays 0.
  const totalOf = (document: any): number => document.currency_total ?? document.currency_sales
  const latest = (id: number) => made.invoices.get(id)

  /** Fixed discounts, thirds and taxes of every kind. The other sales of the random trade have none. */
  const awkwardTerms = () => ({
    ...money(),
    items: some(() => ({ ...soldLine(), discount_value: pick([0, 0.01, 0.005]), tax_value: pick([0, 5, 14, 14.5]) })),
    discount_type: pick(['no', 'flat_rate']),
    tax_type: pick(['no', 'percentage']),
    extra_tax: pick([null, 'supplies', 'services', 'freelancing']),
  })
  // Turns lines for an order into lines for an offer: `currency_price` becomes `price`, and a
  // quantity below 1 is raised to 1, so 0.5, 0 and -1 all become 1 while 1.333 stays. The tax type
  // is drawn again and can be `flat_rate`, which `awkwardTerms` does not give.
  const quotation = () => {
    const { items, currency, extra_tax, discount_type } = awkwardTerms()
    return {
      due_date: date(),
      price: 0,
      contacts: [{ name: 'Hala', contact_phone: '01001234567' }],
      is_customer: true,
      customer_id: pick(customers).id,
      type: 'items',
      currency,
      extra_tax,
      discount_type,
      tax_type: pick(['no', 'percentage', 'flat_rate']),
      items: items.map(({ currency_price: price, quantity, ...line }) => ({
        ...line,
        name: 'Offered',
        price,
        quantity: Math.max(1, quantity),
        tax_value: pick([0, 0.01]),
      })),
    }
  }
  const thirds = (document: any, status: string) => {
    const third = roundMoney(totalOf(document) / 3, document.currency)
    // The last payment takes what rounding leaves over, so that the three add up to the total.
    // With two decimals, 100 gives 33.33, 33.33 and 33.34.
    const rest = sumMoney([totalOf(document), -third, -third], document.currency)
    // Each payment draws a date of its own and adds 0, 30 or 60 days. With dates up to 59 days
    // back, the third is due 1 to 60 days from now, and the second can be due before the first. A
    // discount is capped by its payment, so a payment of 0 gets a discount of 0.
    const payments = [third, third, rest].map((amount, index) => ({
      amount,
      status,
      pay_at: new Date(date().getTime() + index * 30 * day),
      ...(chance(0.2) && { discount: Math.min(0.01, amount) }),
    }))
    return send('post', 'installments', ['bulk'], { ...payable(document), payments })
  }
  // Copies the sale and overrides what makes it a return. `reference_id` ties it to the sale, and
  // the operation that returns the rest finds earlier returns by it.
  const giveBack = (sold: any, items: object[]) =>
    send('post', 'invoices', [], {
      ...sold,
      type: pick(['bounce_invoice', 'bounce_invoice', 'credit_note_invoice']),
      reference_id: sold.id,
      invoice_date: date(),
      currency_shipping_cost: 0,
      items,
    })
  // `sale_line_id` names the sold line that comes back; `returned` adds up quantities by it.
  const lineBack = (line: any) => ({ ...line, order_line_id: null, sale_line_id: line.id })

  return [
    () => send('post', 'quotations', [], quotation()),
    on('quotations', ({ id }) =>
      send('put', 'quotations', [id], pick<object>([quotation(), { customer_id: pick(customers).id }])),
    ),
    on('quotations', ({ id, customer_id, currency, model_name, items }) =>
      send('post', 'orders', [], {
        customer_id,
        ...money(currency),
        saleable_type: model_name,
        saleable_id: id,
        tax_type: 'percentage',
        items: items.map(({ item_id, name, quantity, price: currency_price, tax_value }: any) => ({
          itemizable_type: modelClass.item,
          itemizable_id: item_id,
          name,
          quantity,
          currency_price,
          tax_value,
        })),
      }),
    ),
    () =>
      send('post', 'orders', [], {
        ...awkwardTerms(),
        customer_id: pick(customers).id,
        payment_type: pick(['cash', 'installment']),
      }),
    () =>
      send('post', 'invoices', [], {
        ...awkwardTerms(),
        invoiceable_id: pick(customers).id,
        is_draft: false,
        invoice_date: date(),
        payment_type: pick(['cash', 'installment']),
        currency_shipping_cost: pick([0, figure(9, 3)]),
        total_discount_type: pick(['none', 'flat_rate']),
        total_discount_value: pick([0, 0.01]),
      }),

    // One item at two prices.
    () => {
      // Drawn once and used for both lines, so they share item, quantity, discount and tax. The
      // quantity replaces the one of `soldLine`, which can be 0 or negative.
      const line = { ...soldLine(), quantity: pick([1, 3]) }
      return send('post', 'invoices', [], {
        ...money(),
        invoiceable_id: pick(customers).id,
        is_draft: false,
        invoice_date: date(),
        items: [line, { ...line, currency_price: figure(300) }],
      })
    },

    on('orders', order => thirds(order, pick(['pending', 'completed']))),
    on('invoices', sold => thirds(sold, pick(['pending', 'completed'])), isOpenSale),
    // One payment for everything that a customer owes in a currency, or for a part of it.
    on(
      'invoices',
      sold => {
        const owed = [...made.invoices.values()].filter(
          one => isOpenSale(one) && one.customer_id === sold.customer_id && one.currency === sold.currency,
        )
        // The list of ids replaces the single one from `payable`. Half of the requests name an
        // amount, a third of this one sale; the others leave the amount out.
        return send('post', 'installments', ['multi'], {
          ...payable(sold),
          payable_id: owed.slice(-4).map(({ id }) => id),
          completed_at: date(),
          ...(chance(0.5) && { amount: roundMoney(totalOf(sold) / 3, sold.currency), discount: pick([0, 0.01]) }),
          ...method(),
        })
      },
      isOpenSale,
    ),
    on(
      'installments',
      ({ id }) => send('put', 'installments', [id], { confirmed_at: pick([date(), null]) }),
      ({ status }) => status === 'completed',
    ),

    // Returns single units, then the rest, until everything is back.
    on(
      'invoices',
      sold => giveBack(sold, [{ ...lineBack(pick(sold.items as any[])), quantity: pick([0.5, 1]) }]),
      isOpenSale,
    ),
    on(
      'invoices',
      sold => {
        const back = [...made.invoices.values()].filter(
          one => one.reference_id === sold.id && !one.is_canceled && !one.is_draft,
        )
        // Counts drafts and canceled returns as not returned, since `back` leaves them out.
        const returned = (id: number) =>
          back.flatMap(one => one.items).reduce((sum, line) => sum + (line.sale_line_id === id ? line.quantity : 0), 0)
        // Of a line of 3 with 0.5 and 1 already back, 1.5 is left. Rounding with the three
        // decimals of JOD keeps a quantity such as 1.333 and removes the noise of subtraction,
        // which could otherwise leave a tiny quantity above 0. Lines that are back in full drop
        // out.
        const rest = sold.items
          .map((line: any) => ({ ...lineBack(line), quantity: roundMoney(line.quantity - returned(line.id), 'JOD') }))
          .filter(({ quantity }: any) => quantity > 0)
        return giveBack(latest(sold.id) ?? sold, rest)
      },
      isOpenSale,
    ),
    on('invoices', ({ id, items }) =>
      send('post', 'invoices', [id], {
        items: items.map((line: any) => ({ ...line, quantity: line.quantity + pick([0, 1]) })),
        ...(chance(0.3) && { discount_type: 'flat_rate' }),
      }),
    ),
    // Opening balances, money on account and money that is given back: all of it on the customer's account.
    async () => {
      // A third of the balances are negative.
      const balance = figure(900) * pick([1, 1, -1])
      return send(
        'post',
        'openingBalances',
        [],
        await upload([
          ['customer', 'opening_balance'],
          [pick(customers).id, balance],
        ]),
      )
    },
    ...(['revenues', 'expenses'] as const).map(kind => () => {
      const paid = { ga_account_code: pick(parties), amount: figure(300), paid_at: date() }
      return send('post', kind, [], { ...money(), ...method(), ...paid })
    }),
    // Forms are saved again without a change.
    ...(['orders', 'revenues', 'expenses', 'installments'] as const).map(kind =>
      on(kind, record => send('put', kind, [record.id], record)),
    ),
    on('invoices', sold => send('post', 'invoices', [sold.id], sold)),
    on('quotations', ({ id }) => send('put', 'quotations', [id], { status: pick(['accepted', 'refused']) })),
  ]
}
