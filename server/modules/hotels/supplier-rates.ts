/*
 * Serves the rates that suppliers charge for hotels as a resource, each record carrying a short
 * form of its hotel.
 */
import { carriers } from '@contract/carriers'
import { one, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives } from '../../core/refusal'
import { enteredBy, resource } from '../../core/resource'
import { path, shortHotel } from './hotels'
import { supplierRates } from './tables'

const rateRecord = record(supplierRates, { hotel: one('hotel_id', () => shortHotel) })
export type SupplierRate = RecordFrom<typeof rateRecord>

export default resource(`${path}/rates`, rateRecord, {
  fields: ['hotel_id', 'supplier_name', 'contact_name', 'contact_phone', 'amount', 'from', 'to', 'meal_plan', 'notes'],
  search: ['supplier_name', 'contact_name'],
  carriers: carriers.hotels,
  narrowed: 'member_id',
  complete: enteredBy('member_id'),
  // The new values are laid over the stored row, so a change that sends only `to` is still
  // compared with the `from` already there. Equal moments pass. The amount is checked among the
  // new values only.
  check: (_context, values, before) => {
    const { hotel_id, from, to } = { ...before, ...values }
    return {
      ...faultsOfNegatives(values, ['amount']),
      // If the hotel has been deleted, the rate stays without one.
      ...(!hotel_id && (!before || before.hotel_id) && { hotel_id: 'required' as const }),
      ...(from && to && to < from && { to: 'before_start' }),
    }
  },
})
