/*
 * Serves attendance requests as a resource and adds an endpoint for the decision on them.
 * `orderKind` gets the table, the right that covers everybody, the terms and the texts; the object
 * it returns supplies the scope, the completion, the check and the step after saving. The decision
 * endpoint is built from the finished resource and the same record, so the resource has to be made
 * first.
 */
import { modelClass } from '@contract/models'
import { record, type RecordFrom } from '../../core/record'
import { during, equals, resource } from '../../core/resource'
import { orderKind } from './orders'
import { hrPath } from './organization'
import { attendanceOrders } from './tables'

const path = `${hrPath}/attendance-orders`

const orders = orderKind<typeof attendanceOrders.$inferSelect>(attendanceOrders, {
  model: modelClass.hrAttendanceOrder,
  forAll: 'hr_create_attendance_orders_all',
  terms: ['type', 'starts_at', 'ends_at', 'reason'],
  name: ['Attendance request', 'طلب الحضور'],
  notice: 'HrAttendanceOrderNotification',
})

const orderRecord = record(attendanceOrders, orders.fields)
export type HrAttendanceOrder = RecordFrom<typeof orderRecord>

const right = 'hr_view_attendance_orders'

const attendanceOrderResource = resource(path, orderRecord, {
  fields: ['type', 'starts_at', 'ends_at', 'reason', 'apply_status', 'apply_notes'],
  filters: ['employee_id'],
  where: {
    order_id: id => equals(attendanceOrders.id, id),
    date_range: (range, context) => during(attendanceOrders.starts_at, range, context),
  },
  scope: orders.scope,
  // Somebody who has to approve an order can read it, even without the right to the page.
  rights: { create: right, update: right, delete: 'hr_delete_attendance_orders' },
  // `beginAnew` must come second and wait for `orders.complete`, because both work on the same
  // `values` object and it has to see them as completed.
  async complete(context, values, before) {
    await orders.complete(context, values, before)
    orders.beginAnew(values, before)
  },
  check: (_context, values, before) => orders.check(values, before),
  saved: (context, order, _body, before) => orders.saved(context, order, before),
})

export default [...attendanceOrderResource, orders.decision(path, attendanceOrderResource, orderRecord)]
