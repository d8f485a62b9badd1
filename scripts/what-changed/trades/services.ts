/*
 * Enters service contracts, a hotel package, a student's installments, a sale at the till and an
 * asset that loses worth. The steps are independent of each other, but inside each the order
 * counts: the contract, room, group membership, session or asset has to exist before anything
 * refers to it. Several steps use the first hotel, group or device listed and fail if there is
 * none.
 */
import { modelClass } from '../../../contract/models'
import type { Trade } from '../company'
import { day, moment, monthly } from '../dates'

/** What is sold besides goods: service contracts, hotel rooms, lessons, and the till. */
export const serving: Trade = ({ owner, customers, lamp, service, sell, newCustomer, installment }) => {
  const { ahmed, dina } = customers
  // `months` runs from the first day of one month to the last day before another, so `[-5, 7]` and
  // `[-2, 10]` both cover twelve months.
  const contract = (customer: { id: number }, code: string, months: [from: number, to: number], period: string) =>
    owner.post('modules/afs/service-contracts', {
      contractable_id: customer.id,
      contractable_type: modelClass.customer,
      type: 'paid_service',
      coverage_starts_at: monthly(months[0], 1),
      coverage_ends_at: monthly(months[1], 0),
      amount_type: 'monthly',
      invoicing_period: period,
      devices: [{ item_id: lamp.id, cost: 450, device_unit_codes: [code], consumption_costs: {} }],
    })
  const charge = (customer: { id: number }, { id }: { id: number }, days: number, prices: [string, number][]) => {
    // Every line uses the lamp's id and differs by name and price, so an extra cost is one more
    // line of the same item. The quarterly charge of 1350 is three months at the contract's 450.
    const items = prices.map(([name, currency_price]) => ({ item_id: lamp.id, name, quantity: 1, currency_price }))
    // These values tie the sale to the contract. JSON leaves out keys that are undefined but keeps
    // null, so `service_order_id` is not the same case as the two at the end.
    return sell(customer, days, items, {
      payment_type: 'cash',
      targetable_type: modelClass.afsServiceContract,
      targetable_id: id,
      target_type: 'maintenance',
      service_order_id: null,
      warehouse_id: undefined,
      validate_wsm_stock: undefined,
    })
  }

  return {
    'a service contract is charged by quarter': async () =>
      charge(dina, await contract(dina, 'WM-1', [-5, 7], 'quarter'), -80, [[lamp.name, 1350]]),
    'another by month with an extra cost, and its device needs a repair': async () => {
      const { id } = await contract(ahmed, 'WM-2', [-2, 10], 'monthly')
      await charge(ahmed, { id }, 0, [
        [lamp.name, 450],
        [`${lamp.name} (Extra cost of Black)`, 35],
      ])
      // The repair names the contract and the unit code `WM-2` given to it above; the two have to
      // stay equal.
      await owner.post('modules/afs/after-sale-services', {
        serviceable_id: ahmed.id,
        contract_id: id,
        type: 'repair',
        devices: [{ item_id: lamp.id, device_unit_codes: ['WM-2'], consumption_costs: [] }],
      })
    },
    'a package of two stays in a hotel': async () => {
      const [hotel] = await owner.get('modules/hms/hotels')
      const at = `modules/hms/hotels/${hotel.id}`
      const room = await owner.post(`${at}/rooms`, {
        name: 'Worked room',
        category: 'deluxe',
        type: ['single', 'double'],
        adults_number: 2,
        base_price: 1000,
        stock: 3,
      })
      const stays: { id: number }[] = []
      // Both stays begin in 35 days, one for two nights and one for three, so they overlap. The
      // room's stock of 3 has space for both.
      for (const nights of [2, 3]) {
        const period = { starts_at: day(35), ends_at: day(35 + nights) }
        const guests = { room_type: 'double', adults_number: 2 }
        stays.push(await owner.post(`${at}/room-reservations`, { room_id: room.id, ...period, ...guests }))
      }
      // Joins the two stays into one reservation by their ids, which is why they are collected
      // first.
      await owner.post('modules/hms/reservations', {
        customer_id: ahmed.id,
        is_hotel_reservation: true,
        hotel_id: hotel.id,
        room_reservation_ids: stays.map(({ id }) => id),
      })
    },
    'a student pays half': async () => {
      const [group] = await owner.get('modules/lms/members/groups')
      const { id } = await newCustomer('Worked Student')
      await owner.post(`modules/lms/members/groups/${group.id}/students`, { customer_id: id })
      // The two parts of 1500 make up the 3000. The customer has already joined the group that
      // this payment names.
      await owner.post('modules/lms/members/student-payments', {
        customer_id: id,
        group_id: group.id,
        type: 'installment',
        amount: 3000,
        scheduled_payments: [installment(1500, -1), installment(1500, 30)],
      })
    },
    'a sale at the till': async () => {
      const [device] = await owner.get('modules/pos/devices')
      // The session is opened on the device before the order is posted.
      await owner.post('modules/pos/sessions/start', { device_id: device.id, opening_balance: 100 })
      // `amount` is price times quantity, here 100 times 2, and has to change with them.
      const sold = { name: service.name, item_id: service.id, price: 100, quantity: 2, amount: 200 }
      await owner.post('modules/pos/orders', {
        key: 'worked',
        currency: 'EGP',
        products: [{ ...sold, discount_type: 'none', discount_value: 0 }],
        paid_amount: 10_000,
        delivery_type: 'takeaway',
        delivery_cost: 0,
      })
    },
    'an asset loses worth': async () => {
      const van = { name: 'Worked Van', price: 1000, purchase_date: moment(-340) }
      const { id } = await owner.post('modules/ams/assets', van)
      // The loss of 100 is dated 60 days after the purchase, so it falls within the time the van
      // is owned.
      await owner.post(`modules/ams/assets/${id}/deprecations`, { depreciated_at: moment(-280), amount: 100 })
    },
  }
}
