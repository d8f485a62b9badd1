/** A document as its list names it: its branch, and its number there. Invoices have a form of their own. */
export const branchNumber = ({ branch_id, display_id }: { branch_id: number; display_id: number }) =>
  `${branch_id}/${display_id}`
