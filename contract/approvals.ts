import { modelClass } from './models'

type Models = typeof modelClass

/** The kinds of records that have approvers, by the names under which approvals refer to them. */
export type ApprovalKind =
  | 'cash_expenses'
  | 'pms_requests'
  | Models[
      'salesOrder' | 'customerQuotation' | 'crmContract' | 'task' | 'hrAbsence' | 'hrAttendanceOrder' | 'hrLoanOrder']

/** The kinds of records for which a company can define approvers. */
export const approvalCycleTargets: [ApprovalKind, ...ApprovalKind[]] = [modelClass.customerQuotation]

/** Several approvers decide all at the same time, or one after the other. */
export const approvalMethods = ['mass', 'order'] as const
type ApprovalMethod = (typeof approvalMethods)[number]

interface Approval {
  cycle_id?: number | null
  named_by_app?: boolean
  method: ApprovalMethod
}

/**
 * A cycle or an app that chooses the approvers also says whether they decide in order. If a form has chosen them, the
 * company's setting decides.
 */
export const takesTurns = ({ cycle_id, named_by_app, method }: Approval, setting: unknown) =>
  (cycle_id || named_by_app ? method : setting) === 'order'
