/*
 * Fills a running suite with customers, tills, exchange rates, a warehouse and stock, and returns
 * them with helpers for further documents. The requests for this run one after the other as the
 * owner, and the stock needs the ids of the warehouse and the items made before it. What sell
 * returns can be passed on to takeBack, receive and stillDue, which read its id and other fields.
 * Days are offsets from today, negative for the past.
 */
import type { Name, Person } from '../people'
import { day, moment } from './dates'

const shared = 'modules/common/resources'
const invoices = 'modules/invoices/invoices'
const finances = 'modules/general-finances'

/**
 * The id and the model name together tell receive's request which document is paid.
 */
interface Stored {
  id: number
  model_name: string
}

/**
 * takeBack copies these fields, so that a return has the customer, currency and kinds of tax and
 * discount of its sale.
 */
interface Sale extends Stored {
  customer_id: number
  currency: string
  tax_type: string
  discount_type: string
}

/** What a trade does, by the names that are printed if it fails. The steps follow each other. */
export type Trade = (company: Company) => Record<string, () => Promise<unknown>>

/**
 * Derived from what openCompany returns, so a helper added there is known to the trades at once.
 */
export type Company = Awaited<ReturnType<typeof openCompany>>

/** Things and people to trade with, and short functions for what several trades do. */
export const openCompany = async (people: Record<Name, Person>) => {
  const { owner } = people

  // All contacts share this counter, so no two get the same number: the first has 1005000001 after
  // +20.
  let phone = 1_005_000_000
  const contact = (name: string) => ({
    name,
    is_primary: true,
    contact_phone: { value: `+20${++phone}`, country: 'EG' },
  })
  // The extra fields come last and so can replace any default, even the contacts.
  const newCustomer = (name: string, more = {}) =>
    owner.post(`${shared}/customers`, {
      company_name: name,
      country_code: 'EG',
      referral: 'other',
      contacts: [contact(name)],
      ...more,
    })
  const customers = {
    ahmed: await newCustomer('Worked Ahmed'),
    basma: await newCustomer('Worked Basma'),
    /** She pays in dollars. */
    carla: await newCustomer('Worked Carla', { currency: 'USD' }),
    dina: await newCustomer('Worked Dina'),
    gamal: await newCustomer('Worked Gamal'),
    arabic: await newCustomer('أحمد إبراهيم الشركة'),
  }

  const newTill = (name: string, currency: string, opening_balance: number) =>
    owner.post(`${shared}/treasuries`, { name, currency, opening_balance, opening_balance_date: moment(-200) })
  const tills = {
    pounds: await newTill('Worked Till', 'EGP', 50_000),
    dollars: await newTill('Worked Dollars', 'USD', 300),
    otherDollars: await newTill('Worked Dollars 2', 'USD', 0),
  }
  // Each pair is the price of a dollar in pounds and the day from which it is given: 51.37 starts
  // 60 days ago.
  for (const [rate, days] of [
    [50, -200],
    [51.37, -60],
    [49.83, -10],
  ]) {
    const starts_at = moment(days)
    await owner.post(`${shared}/currency-exchange-rates`, { from_currency: 'USD', to_currency: 'EGP', rate, starts_at })
  }

  const store = await owner.post('modules/wsm/warehouses', { name: 'Worked Store' })
  const lamp = await owner.post(`${shared}/items`, { name: 'Worked Lamp', price: 250, cost: 100 })
  const desk = await owner.post(`${shared}/items`, { name: 'Worked Desk', price: 999.99, cost: 333.33 })
  const service = await owner.post(`${shared}/items`, { name: 'Worked Work', price: 100, is_service: true })
  const moveGoods = (type: string, days: number, items: object[], more = {}) =>
    owner.post('modules/wsm/transactions', { type, warehouse_id: store.id, date: moment(days), items, ...more })
  // The stock is dated as early as the tills' opening balances, since sell asks for a stock check.
  // The service gets none.
  await moveGoods('opening_stock', -200, [
    { id: lamp.id, quantity: 100, custom_cost: 100 },
    { id: desk.id, quantity: 30, custom_cost: 333.33 },
  ])

  // Takes the item and its usual price first, then the quantity: lamps(2) is two lamps at 250,
  // lamps(2, 200) two at 200. The 14 is a percentage under sell's default tax type.
  const line =
    (item: Stored, usual: number) =>
    (quantity: number, currency_price = usual, more = {}) => ({
      item_id: item.id,
      quantity,
      currency_price,
      tax_value: 14,
      discount_value: 0,
      ...more,
    })

  // Needs only the customer's id, so takeBack can call it with the id kept in a sale. Later fields
  // win, which lets it change the type and currency.
  const sell = (customer: { id: number }, days: number, items: object[], more = {}): Promise<Sale> =>
    owner.post(invoices, {
      type: 'invoices',
      invoiceable_id: customer.id,
      client_type: 'customer',
      is_draft: false,
      currency: 'EGP',
      invoice_date: moment(days),
      payment_type: 'installment',
      tax_type: 'percentage',
      discount_type: 'percentage',
      warehouse_id: store.id,
      validate_wsm_stock: true,
      items,
      ...more,
    })

  /** The account of a customer or a till in the books. */
  const accountOf = async (name: string, { id }: Stored) => {
    // The search may find several accounts with similar names, so the id decides. If none matches,
    // reading the code throws.
    const accounts = await owner.get(`modules/ga/accounts?per_page=50&search=${encodeURIComponent(name)}`)
    return accounts.find((account: { targetable_id: number }) => account.targetable_id === id).code
  }

  return {
    ...people,
    customers,
    tills,
    store,
    lamp,
    desk,
    service,
    contact,
    newCustomer,
    moveGoods,
    sell,
    accountOf,
    lamps: line(lamp, 250),
    desks: line(desk, 999.99),

    /** Goods of a sale come back, or with another type its price is lowered. */
    takeBack: (sale: Sale, items: object[], type = 'bounce_invoice') =>
      sell({ id: sale.customer_id }, -2, items, {
        type,
        reference_id: sale.id,
        currency: sale.currency,
        tax_type: sale.tax_type,
        discount_type: sale.discount_type,
      }),

    /** A customer pays for a document, into the till with pounds unless another is named. */
    receive: (document: Stored, amount: number, days: number, more = {}) =>
      owner.post(`${finances}/revenues`, {
        amount,
        paid_at: moment(days),
        payable_type: document.model_name,
        payable_id: document.id,
        treasury_id: tills.pounds.id,
        ...more,
      }),

    // Asks the server again, since the sale at hand still shows the state from when it was posted.
    stillDue: async (sale: Stored): Promise<number> => (await owner.get(`${invoices}/${sale.id}`)).balance.due,

    /** A sales order that is paid in parts, with the parts that have come or will come. */
    order: (by: Person, customer: { id: number }, items: object[], more = {}) =>
      by.post(`${shared}/sales-orders`, { customer_id: customer.id, payment_type: 'installment', items, ...more }),

    // Builds an entry without posting it. Today counts as paid: with 0 days it is completed, with
    // 30 it is pending.
    installment: (amount: number, days: number) => ({
      amount,
      status: days > 0 ? 'pending' : 'completed',
      pay_at: day(days),
    }),
  }
}
