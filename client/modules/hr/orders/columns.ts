import type { ExecutionStatus } from '@contract/employees'
import type { Badge, Column } from '@/components/list/columns'

interface Order {
  is_approved: boolean
  apply_status: ExecutionStatus
}

const tones = { pending: 'warning', declined: 'danger', approved: 'success' } as const

/** Whether an order is approved, and whether it was carried out. */
export const approvalBadges = ({ is_approved, apply_status }: Order): Badge[] =>
  is_approved
    ? [
        ['shared.approved', 'success'],
        [`hr.execution_${apply_status}`, tones[apply_status]],
      ]
    : [['shared.not_approved', 'danger']]

/** The last columns in all lists of orders. A slot draws the approvers. */
export const approvalColumns = <Row extends Order>(): Column<Row>[] =>
  [
    { key: 'approvers', title: 'hr.approvers' },
    { key: 'is_approved', title: 'shared.approval_state', badges: ({ item }: { item: Order }) => approvalBadges(item) },
  ] as Column<any>[]
