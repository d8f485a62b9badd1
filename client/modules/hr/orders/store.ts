import type { HrAttendanceOrder } from '@server/modules/people/attendance-orders'
import type { HrLoanOrder } from '@server/modules/people/loan-orders'
import type { AnyRecord, Id } from '@/core/crud'
import { collection, storePart, type CollectionTools } from '@/core/store'

export type { HrAttendanceOrder, HrLoanOrder }

/** Sends the approval or refusal of the member who is logged in, and updates the order in the list. */
export const decideOn =
  <Order extends AnyRecord>(orders: CollectionTools<Order>) =>
  (id: Id, approved: boolean) =>
    orders.at(`/${id}/approve`).store({ approved })

export const ordersPart = storePart(
  { attendance_orders: collection<HrAttendanceOrder>(), loan_orders: collection<HrLoanOrder>() },
  ({ attendance_orders, loan_orders }) => ({
    approveAttendanceOrder: decideOn(attendance_orders),
    approveLoanOrder: decideOn(loan_orders),
  }),
)
