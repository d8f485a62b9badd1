export interface Approver {
  id: number
  name: string
  approved?: boolean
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
  approvers?: Approver[]
  approvers_ids?: number[]
  approved_at?: string | null
}

export type ApprovalState = 'approved' | 'due' | 'waiting'

/** In order, only the first who has not approved may act. */
export const approvalStates = (approvers: Approver[], ordered: boolean): ApprovalState[] => {
  const next = approvers.findIndex(({ approved }) => !approved)
  return approvers.map(({ approved }, index) =>
    approved ? 'approved' : !ordered || index === next ? 'due' : 'waiting',
  )
}
