/** A document's number as in its list: its branch and the number there. Invoices have another form. */
export const branchNumber = ({ branch_id, display_id }: { branch_id: number; display_id: number }) =>
  `${branch_id}/${display_id}`
