import { modelClass } from './models'

/** The kinds of records for which a company can lay down who approves them. */
export const approvalCycleTargets: [string, ...string[]] = [modelClass.customerQuotation]

/** Several approvers act all at once, or one after the other. */
export const approvalMethods = ['mass', 'order'] as const
type ApprovalMethod = (typeof approvalMethods)[number]

interface Approval {
  cycle_id?: number | null
  named_by_app?: boolean
  method: ApprovalMethod
}

/** Whoever names the approvers, a cycle or the app, says whether they take turns; for those of a form the company's setting does. */
export const takesTurns = ({ cycle_id, named_by_app, method }: Approval, setting: unknown) =>
  (cycle_id || named_by_app ? method : setting) === 'order'
