/*
 * Enters purchases by way of new suppliers, then the movements of goods and the payments that
 * refer to them. A purchase has to be posted first, since its answer supplies the id that
 * payments, receipts and returns carry. Days are counted back from today, and each step makes the
 * supplier or item it needs.
 */
import type { Trade } from '../company'
import { moment } from '../dates'

const payments = 'modules/general-finances/payments'

/** Purchases, with their goods and payments. */
export const buying: Trade = ({ owner, customers, tills, lamp, contact, moveGoods, sell }) => {
  const newSupplier = async (name: string, currency: string) => {
    const [area] = await owner.get('modules/common/resources/areas')
    const described = { name, currency, area_id: area.id, contacts: [contact(name)] }
    return owner.post('modules/common/resources/suppliers', described)
  }
  // `path` decides between a purchase and a return. `more` is spread last, so a dollar purchase
  // replaces the currency and the rate of 1.
  const buy = (path: string, supplier: { id: number }, days: number, quantity: number, price: number, more = {}) =>
    owner.post(`modules/pms/${path}`, {
      supplier_id: supplier.id,
      start_date: moment(days),
      currency: 'EGP',
      currency_rate: 1,
      is_draft: false,
      items: [{ item_id: lamp.id, quantity, price, percentage_tax: true, tax_value: 14 }],
      ...more,
    })
  const payFor = (purchase: { id: number }, amount: number, days: number, till: { id: number }) =>
    owner.post(payments, {
      type: 'pms_invoices',
      payable_id: purchase.id,
      amount,
      paid_at: moment(days),
      treasury_id: till.id,
    })
  // Ties a movement of goods to its document. The type comes from the server's answer, so this
  // serves purchases and returns alike.
  const lampsOf = ({ id, model_name }: { id: number; model_name: string }) => ({
    reference_type: model_name,
    reference_id: id,
  })

  return {
    'goods are bought, received and paid in part, and some go back': async () => {
      const vendor = await newSupplier('Worked Vendor', 'EGP')
      const terms = { shipping_cost: 10, payment_type: 'installment', due_days: 5 }
      // Seven at 101.37 come to 709.59 before tax and shipping, so the 300 paid below is only a
      // part. Two lamps go back later, which leaves five.
      const purchase = await buy('invoices', vendor, -50, 7, 101.37, terms)
      await moveGoods('receiving_note', -50, [{ id: lamp.id, quantity: 7 }], lampsOf(purchase))
      await payFor(purchase, 300, -30, tills.pounds)
      const returned = await buy('bounce-invoices', vendor, -28, 2, 101.37)
      await moveGoods('return_note', -28, [{ id: lamp.id, quantity: 2 }], lampsOf(returned))
    },
    'a purchase in dollars is paid in part': async () => {
      const vendor = await newSupplier('Worked Dollar Vendor', 'USD')
      const terms = { currency: 'USD', currency_rate: 50, payment_type: 'installment' }
      // Three at 2.11 are 6.33 before tax, so 5 leaves a rest.
      await payFor(await buy('invoices', vendor, -45, 3, 2.11, terms), 5, -3, tills.dollars)
    },
    'goods are received later than they were sold': async () => {
      const late = await owner.post('modules/common/resources/items', { name: 'Worked Late', price: 50 })
      const sold = [{ item_id: late.id, quantity: 3, currency_price: 50 }]
      // Nothing of this new item has been received yet, so the stock check is turned off for the
      // sale. The receipt follows in both date and order of calls, with its cost typed in because
      // no purchase stands behind it.
      await sell(customers.basma, -12, sold, { validate_wsm_stock: false })
      await moveGoods('receiving_note', -11, [{ id: late.id, quantity: 10, custom_cost: 20 }])
    },
  }
}
