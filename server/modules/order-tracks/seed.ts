/*
 * Fills the sample company with shipments at different points of their course. Rights are granted
 * first, because stamping a step without its right is refused. Each shipment is then created by a
 * seller on its own past day, given an order if it has a basket, and finally moved on or canceled
 * by tarek in a single update.
 */
import type { PermissionKey } from '@contract/apps'
import { priceFor } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { rightToStamp, shownSteps, type ShownStep } from '@contract/order-tracks'
import { eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { shippingCompanies } from '../common/tables'
import { customers } from '../customers/tables'
import { invoicesPath } from '../invoices'
import { itemRecord } from '../items'
import { ordersPath, type SalesOrder } from '../sales'
import { warehouses } from '../stock/tables'
import type { OrderTrack } from './record'
import { tracksPath } from './tracks'

interface Course {
  /**
   * Giving a reason is what cancels the shipment; it is then canceled 60 hours after its creation,
   * or now if that is still ahead.
   */
  canceled?: OrderTrack['cancelation_reason']
  notes?: string
  /**
   * Adds 40 hours to the stamps after booking. The customer then receives it after 94 hours
   * instead of 54, past the end of the delivery window at 58, so the courier report counts it as
   * delayed.
   */
  isLate?: boolean
  /** The items that are sold with it and invoiced today. */
  basket?: Record<string, number>
}

/** The items of the shipments that have been paid. */
const paidBaskets: Course['basket'][] = [{ 'KBD-01': 1 }, { 'PAP-A4': 5, 'PEN-BL': 10 }, { 'TNR-85': 1 }]

/** How many days ago it was created, and the last step that it has reached. */
const shipments: [days: number, last?: ShownStep, course?: Course][] = [
  [58, 'shipper_paid_at'],
  [55, 'shipper_paid_at', { isLate: true }],
  [52, 'shipper_paid_at'],
  [50, 'shipping_started_at', { canceled: 'refused', notes: 'رفض العميل استلام الشحنة' }],
  [47, 'shipper_paid_at'],
  [44, 'shipper_paid_at'],
  [41, 'shipper_paid_at', { isLate: true }],
  [38, 'booked_at', { canceled: 'out_of_stock', notes: 'The gray model is sold out' }],
  [35, 'shipper_paid_at'],
  [31, 'shipper_paid_at'],
  [28, 'shipper_paid_at'],
  [25, 'requested_shipping_at', { canceled: 'not_reached', notes: 'Called three times' }],
  [22, 'shipper_paid_at'],
  [19, 'client_received_at'],
  [16, 'client_received_at', { isLate: true }],
  [13, 'client_received_at'],
  [10, 'client_received_at'],
  [8, 'shipping_started_at', { notes: 'يرجى الاتصال قبل الوصول' }],
  [6, 'shipping_started_at', { basket: { 'KBD-01': 2 } }],
  [5, 'requested_shipping_at', { basket: { 'PAP-A4': 6, 'PEN-BL': 4 } }],
  [4, 'requested_shipping_at'],
  [3, 'preparing_started_at', { basket: { 'TNR-85': 1 } }],
  [2, 'preparing_started_at'],
  [1, 'booked_at'],
  [0, 'booked_at'],
  [0],
]

/** After how many hours a shipment usually gets each timestamp. */
const usual = [1, 5, 26, 30, 54, 150]
const sources = ['Facebook', 'Instagram', 'Phone', 'Website']
/**
 * The buyers below are looked up by the same positions, so both lists must keep this order.
 */
const sellers = ['karim', 'sara'] as const

const working: PermissionKey[] = [
  'common_order_tracks_view',
  'common_order_tracks_create',
  'common_order_tracks_update',
]

export const sample = async ({ context, db, as, grant, memberIds, daysAgo, branches }: Seeding) => {
  await grant('karim', { ot: [...working, rightToStamp('booked_at')] })
  await grant('mona', { ot: [...working, 'common_order_tracks_delete', rightToStamp('booked_at'), 'ot_view_reports'] })
  // tarek updates tracks that belong to the sellers, so he needs the rights over all tracks as
  // well as the right to every stamp.
  await grant('tarek', {
    ot: ['common_order_tracks_view_all', 'common_order_tracks_update_all', ...shownSteps.map(rightToStamp)],
  })

  const omar = as('omar')
  for (const name of sources)
    await omar.post('modules/common/resources/named-records', { group: 'order_track-source', name })
  // A fixed order keeps the choice of courier by index the same each time.
  const couriers = await db.select().from(shippingCompanies).orderBy(shippingCompanies.id)
  const [store] = await db.select().from(warehouses).where(eq(warehouses.code, 'CAI'))
  const catalog = new Map((await itemRecord.select(context, undefined)).map(item => [item.code, item]))
  const sellerIds = await memberIds(sellers)
  const buyers = await Promise.all(
    sellerIds.map(id => db.select().from(customers).where(eq(customers.member_id, id)).orderBy(customers.id).limit(5)),
  )

  // One shipment is finished before the next begins, so ids and document numbers follow the order
  // of the list.
  for (const [index, [days, last, { canceled, notes, isLate, ...course } = {}]] of shipments.entries()) {
    const on = daysAgo(days, 8)
    /** This many hours later, but never in the future. */
    const after = (hours: number) => new Date(Math.min(on.getTime() + hours * 3600_000, Date.now()))
    const side = index % sellers.length
    // Halving the index gives both sellers the same run through their own customers: shipments 0
    // and 1 take the first customer of each, 2 and 3 the second.
    const customer = buyers[side][Math.floor(index / 2) % buyers[side].length]
    const seller = as(sellers[side], { on, branch: branches[0] })
    const isCharged = index % 3 > 0
    // Index 3 ships free, while index 5 is charged 45 + 1 * 10 = 55. Without a last step booked_at
    // stays undefined, so the track still waits to be booked.
    const track = await seller.post<OrderTrack>(tracksPath, {
      customer_id: customer.id,
      area_id: customer.area_id,
      source: sources[index % sources.length],
      notes,
      shipping_type: isCharged ? 'charged' : 'free',
      shipping_cost: isCharged ? 45 + (index % 4) * 10 : 0,
      booked_at: last && on,
    })

    const isPaid = last === 'shipper_paid_at'
    // A paid shipment takes its basket from the shared list and ignores one of its own.
    const basket = isPaid ? paidBaskets[index % paidBaskets.length] : course.basket
    if (basket) {
      const items = Object.entries(basket).map(([code, quantity]) => {
        // Every code in a basket must exist among the items; a missing one would fail on the next
        // line.
        const item = catalog.get(code)!
        const link = { itemizable_type: modelClass.item, itemizable_id: item.id }
        return { ...link, quantity, currency_price: priceFor(item, customer.category_id), tax_value: 14 }
      })
      // The order names the same customer as the track, which the proof of this module demands.
      const order = await seller.post<SalesOrder>(ordersPath, {
        customer_id: customer.id,
        saleable_type: track.model_name,
        saleable_id: track.id,
        payment_type: isPaid ? 'cash' : undefined,
        tax_type: 'percentage',
        tax_value: 14,
        items,
      })
      // Invoices get their numbers in the order of writing, and those of earlier days exist already.
      if (!isPaid)
        await as('omar', { branch: branches[0] }).post(invoicesPath, {
          is_draft: false,
          client_type: 'customer',
          invoiceable_id: customer.id,
          targetable_type: modelClass.salesOrder,
          targetable_id: order.id,
          payment_type: order.payment_type,
          tax_value: 14,
          warehouse_id: store.id,
          validate_wsm_stock: true,
          items: order.items.map(({ id: _, ...line }) => line),
        })
    }

    // Booking was already sent on creation, so it is left out here. A last step of 'booked_at'
    // gives an empty list.
    const steps = last ? shownSteps.slice(1, shownSteps.indexOf(last) + 1) : []
    const stamps = steps.map(step => [step, after(usual[shownSteps.indexOf(step)] + (isLate ? 40 : 0))])
    // A shipment that is only booked, or not even that, needs no update. Canceling needs one even
    // without new stamps, and it needs a last step too, since the time of the update is read from
    // it.
    if (steps.length || canceled)
      await as('tarek', { on: after(usual[shownSteps.indexOf(last!)] + 1) }).put(`${tracksPath}/${track.id}`, {
        ...Object.fromEntries(stamps),
        ...(steps.includes('requested_shipping_at') && { shipping_company_id: couriers[index % couriers.length].id }),
        ...(steps.includes('shipping_started_at') && { shipping_starts_at: after(46), shipping_ends_at: after(58) }),
        ...(canceled && { canceled_at: after(60), cancelation_reason: canceled }),
      })
  }
}
