/*
 * Describes how devices, sessions and orders of the till look in an answer, and how the lines of
 * an order are read, checked and stored. The records name their relations by column and shorten
 * them to a few fields. `orderLines` serves both directions: it works out the amounts of lines
 * that come in and is the `products` of an order that goes out.
 */
import type { PermissionKey } from '@contract/apps'
import { posLineAmounts } from '@contract/till'
import { valueCasts } from '@contract/values'
import { linesOf } from '../../core/lines'
import { one, only, record, shownOnlyWithout, type Field, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { branches } from '../common/tables'
import { customers } from '../customers/tables'
import { warehouses } from '../stock/tables'
import { shortMember } from '../team/members'
import { areFinal } from './calling-off'
import { posDevices, posOrderItems, posOrders, posSessions } from './tables'
import { texts } from './texts'

const branch = only(record(branches), ['id', 'name'])
const device = only(record(posDevices), ['id', 'name'])

export const deviceRecord = record(posDevices, {
  branch: one('branch_id', () => branch),
  warehouse: one('warehouse_id', () => only(record(warehouses), ['id', 'name'])),
})

export const sessionRecord = record(posSessions, {
  device: one('device_id', () => device),
  member: one('member_id', () => shortMember),
})

/** The entries have as many decimals as the columns, so that stored entries always give the stored amounts again. */
const decimals = { price: 4, quantity: 3, discount_value: 4 } as const

export const orderLines = linesOf(posOrderItems, 'order_id', {
  fields: ['item_id', 'price', 'quantity', 'discount_type', 'discount_value', 'notes'],
  required: true,
  // The entries are brought to their decimals before the amounts are worked out. The other way
  // round, a price of 1.23456 would count in full but be stored with four decimals, and the
  // amounts could not be repeated.
  complete(_context, line) {
    for (const [field, kept] of Object.entries(decimals) as [keyof typeof decimals, number][])
      line[field] = valueCasts.number(line[field], kept)
    Object.assign(line, posLineAmounts(line))
  },
  // Zero is allowed, so an item can be given away. The faults of a line are collected and reported
  // together.
  check(_context, line) {
    const errors: FieldErrors = {}
    for (const field of ['price', 'quantity'] as const) if (line[field] < 0) errors[field] = texts.sold_below_zero
    if (line.discount_value < 0) errors.discount_value = 'not_negative'
    return errors
  },
})

/** Lines have no tax of their own; the order has it. */
const none: Field<number> = (_context, rows) => rows.map(() => 0)

/**
 * Also decides who sees `is_of_others` on an order, so a right added here changes both.
 */
export const changing: PermissionKey[] = ['pos_access_operator', 'pos_update_orders']

export const orderRecord = record(posOrders, {
  is_of_others: shownOnlyWithout(...changing),
  is_final: areFinal,
  branch: one('branch_id', () => branch),
  device: one('device_id', () => device),
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => only(record(customers), ['id', 'company_name'])),
  delivery_member: one('delivery_member_id', () => shortMember),
  products: orderLines.field({ tax_value: none, tax_amount: none }),
})

/**
 * Derived from the records, so a relation added above appears in the type by itself.
 */
export type PosDevice = RecordFrom<typeof deviceRecord>
export type PosSession = RecordFrom<typeof sessionRecord>
export type PosOrder = RecordFrom<typeof orderRecord>
