/*
 * Shows a stay with its hotel, room and package, and works out whether it is cancelled, approved
 * or waiting. The package part looks up payments and returned goods for all rows at once. The
 * states of the stay are then read from the loaded records, so they need the reservation beside
 * them.
 */
import { and, eq } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { one, only, record, type Field, type RecordFrom } from '../../core/record'
import { invoices } from '../invoices/tables'
import { paidUpOrders, returnedOrders } from '../sales'
import { beyondOrder } from './charged'
import { needsRooms } from './free'
import { shortHotel } from './hotels'
import { shortRoom } from './rooms'
import { packages, stays, type PackageRow, type StayRow } from './tables'

/** Those of these orders that were invoiced and given back completely. A credit note lets the guests keep what they have. */
const givenBack = async (context: Context, ids: number[]) => {
  const returned = [...(await returnedOrders(context, ids))]
  if (!returned.length) return new Set<number | null>()
  // The invoice table is joined to itself: the credit note points to the invoice it reverses, and
  // that one names the order. Drafts and cancelled notes do not count.
  const sale = alias(invoices, 'sale')
  const found = await context.db
    .select({ id: sale.sales_order_id })
    .from(invoices)
    .innerJoin(sale, eq(sale.id, invoices.reference_id))
    .where(
      and(
        among(sale.sales_order_id, returned),
        eq(invoices.type, 'bounce_invoice'),
        eq(invoices.is_draft, false),
        eq(invoices.is_canceled, false),
      ),
    )
  return new Set(found.map(({ id }) => id))
}

const ofPackage = only(
  record(packages, {
    beyond_order: beyondOrder,
    // Packages without an order are left out of the lookups and come out as not paid up.
    is_paid_up: async (context, rows: PackageRow[]) => {
      const ids = rows.flatMap(({ sales_order_id }) => sales_order_id ?? [])
      const [paid, back] = [await paidUpOrders(context, ids), await givenBack(context, ids)]
      return rows.map(({ sales_order_id: id }) => paid.has(id!) && !back.has(id))
    },
  }),
  ['id', 'is_hotel_reservation', 'hotel_reservation_status', 'is_paid_up', 'beyond_order'],
)

type Packaged = StayRow & {
  reservation: (Parameters<typeof needsRooms>[0] & { is_paid_up: boolean; beyond_order: number }) | null
}

/**
 * Turns a test on one stay into a field for a whole list, with one answer for each record in the
 * same order.
 */
const state =
  (holds: (stay: Packaged) => boolean): Field<boolean> =>
  (_context, _rows, records: Packaged[]) =>
    records.map(holds)

/**
 * An approval with a payment date counts in full once the package is paid up. Until then the stay
 * is due for payment, as it is if the package goes beyond its order. A stay without a package and
 * with such a date is not fully approved.
 */
const isFullyApproved = ({ approved_at, payment_due_at, reservation }: Packaged) =>
  !!approved_at && !(reservation && reservation.beyond_order > 0) && (!payment_due_at || !!reservation?.is_paid_up)

/**
 * 24 hours in milliseconds.
 */
const day = 864e5

export const stayRecord = record(stays, {
  hotel: one('hotel_id', () => shortHotel),
  room: one('room_id', () => shortRoom),
  reservation: one('reservation_id', () => ofPackage),
  /** Guests pay the wholesale price of a team. Stays never use retail prices. */
  is_retail: state(() => false),
  is_canceled: state(({ declined_at, reservation }) => !!declined_at || (!!reservation && !needsRooms(reservation))),
  is_fully_approved: state(isFullyApproved),
  is_due_payment_approve: state(stay => !!stay.approved_at && !isFullyApproved(stay)),
  // True while a stay is undecided and less than a day old. At exactly 24 hours it turns false.
  is_24_hour_approve: (context, _rows, records: Packaged[]) =>
    records.map(
      ({ approved_at, declined_at, created_at }) =>
        !approved_at && !declined_at && now(context).getTime() - created_at.getTime() < day,
    ),
})

export type Stay = RecordFrom<typeof stayRecord>
