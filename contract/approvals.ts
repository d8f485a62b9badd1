import { modelClass } from './models'

/** The kinds of records for which a company can lay down who approves them. */
export const approvalCycleTargets: [string, ...string[]] = [modelClass.customerQuotation]

/** Several approvers act all at once, or one after the other. */
export const approvalMethods = ['mass', 'order'] as const
type ApprovalMethod = (typeof approvalMethods)[number]

/** A cycle says for itself whether its approvers take turns; for other approvals the company's setting does. */
export const takesTurns = (approval: { cycle_id?: number | null; method: ApprovalMethod }, setting: unknown) =>
  (approval.cycle_id ? approval.method : setting) === 'order'
