export interface Approver {
  id: number
  name: string
  approved?: boolean
  status?: 'pending' | 'approved' | 'declined'
}

/** What a record that must be approved carries. */
export interface ApprovalRecord {
  /** Absent until the record has been saved. */
  id?: number
  /** Every approver must approve. */
  is_multi_approval: boolean
  method: 'order' | 'mass'
  /** The cycle that names the approvers, which then cannot be changed here. */
  cycle_id?: number | null
  /** The app names them, likewise. */
  named_by_app?: boolean
  approvers?: Approver[]
  approvers_ids?: number[]
  approved_at?: string | null
}

export type ApprovalState = 'approved' | 'declined' | 'due' | 'waiting'

/** In order, only the first who has not approved may act. */
export const approvalStates = (approvers: Approver[], ordered: boolean): ApprovalState[] => {
  const next = approvers.findIndex(({ approved }) => !approved)
  return approvers.map(({ approved, status }, index) => {
    if (approved) return 'approved'
    if (status === 'declined') return 'declined'
    return !ordered || index === next ? 'due' : 'waiting'
  })
}

/** Whether it is this member's turn to approve. */
export const asksMember = (approvers: Approver[] = [], ordered: boolean, member?: number) =>
  approvalStates(approvers, ordered).some((state, index) => state === 'due' && approvers[index].id === member)

/** What a form sends of it. */
export const sentApproval = (approval?: ApprovalRecord | null) =>
  approval && { approvers_ids: approval.approvers_ids, is_multi_approval: approval.is_multi_approval }

/** What a person can change of it in a form; who approves is stored at once. */
export const chosenApproval = (approval?: ApprovalRecord | null) => ({
  approvers: approval?.approvers_ids ?? approval?.approvers?.map(({ id }) => id) ?? [],
  all: Boolean(approval?.is_multi_approval),
})

/** Approving needs no saving, so a list's row learns of it at once. */
export const followApproval = (listed: Partial<ApprovalRecord> | null | undefined, approval: ApprovalRecord) => {
  if (!listed || listed.id !== approval.id) return
  listed.approved_at = approval.approved_at ?? null
  for (const approver of listed.approvers ?? [])
    approver.approved ||= Boolean(approval.approvers?.find(({ id }) => id === approver.id)?.approved)
}
