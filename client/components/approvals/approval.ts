export interface Approver {
  id: number
  name: string
  approved?: boolean
  status?: 'pending' | 'approved' | 'declined'
}

/** The approval in a record that needs one. */
export interface ApprovalRecord {
  /** Undefined until the record is saved. */
  id?: number
  /** All approvers must approve. */
  is_multi_approval: boolean
  method: 'order' | 'mass'
  /** The cycle that has set the approvers. They cannot be changed here then. */
  cycle_id?: number | null
  /** The app has set the approvers, so they cannot be changed here either. */
  named_by_app?: boolean
  approvers?: Approver[]
  approvers_ids?: number[]
  approved_at?: string | null
}

type ApprovalState = 'approved' | 'declined' | 'due' | 'waiting'

/** If there is an order, only the first approver who has not approved yet can decide. */
export const approvalStates = (approvers: Approver[], ordered: boolean): ApprovalState[] => {
  const next = approvers.findIndex(({ approved }) => !approved)
  return approvers.map(({ approved, status }, index) => {
    if (approved) return 'approved'
    if (status === 'declined') return 'declined'
    return !ordered || index === next ? 'due' : 'waiting'
  })
}

/** Whether this member can approve now. */
export const asksMember = (approvers: Approver[] = [], ordered: boolean, member?: number) =>
  approvalStates(approvers, ordered).some((state, index) => state === 'due' && approvers[index].id === member)

/** The part of the approval that a form sends. */
export const sentApproval = (approval?: ApprovalRecord | null) =>
  approval && { approvers_ids: approval.approvers_ids, is_multi_approval: approval.is_multi_approval }

/** The part that the user can change in a form. An approval itself is stored immediately. */
export const chosenApproval = (approval?: ApprovalRecord | null) => ({
  approvers: approval?.approvers_ids ?? approval?.approvers?.map(({ id }) => id) ?? [],
  all: Boolean(approval?.is_multi_approval),
})

/** An approval is stored immediately, so the row in the list is updated too. */
export const followApproval = (listed: Partial<ApprovalRecord> | null | undefined, approval: ApprovalRecord) => {
  if (!listed || listed.id !== approval.id) return
  listed.approved_at = approval.approved_at ?? null
  for (const approver of listed.approvers ?? [])
    approver.approved ||= Boolean(approval.approvers?.find(({ id }) => id === approver.id)?.approved)
}
