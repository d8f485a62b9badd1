/*
 * Listens for changes to orders of type `delay` and renews the months they touch, taking turns
 * with check-ins and check-outs of the same employee.
 */
import { onClock } from '@contract/time-zones'
import { takeTurns } from '../../core/context'
import { onEventOf } from '../../core/events'
import { attendanceOrders } from '../people/tables'
import { clockOf } from './calendar'
import { renewMonths } from './renewal'

type Order = typeof attendanceOrders.$inferSelect

/** When HR allows somebody to come later, or withdraws that, his lateness is worked out again. */
onEventOf(attendanceOrders, async (context, { name, record, changes }) => {
  const order = record as Order
  if (order.type !== 'delay') return
  const isExecuted = order.apply_status === 'approved'
  // Deleting matters if the order was approved; any other event matters if the status changed.
  if (name === 'deleted' ? !isExecuted : !changes.apply_status) return
  const timeZone = await clockOf(context)
  await takeTurns(context, `attendance of employee ${order.employee_id}`)
  // Attendances qualify if their shift starts within the order, both ends included; those without
  // a planned start are left out.
  await renewMonths(
    context,
    { first: onClock(order.starts_at, timeZone).day, last: onClock(order.ends_at, timeZone).day },
    [order.employee_id],
    ({ shift_starts_at: at }) => Boolean(at && order.starts_at <= at && order.ends_at >= at),
  )
})
