/*
 * Keeps departments, branches, job titles and penalty types as collections, and adds a read of the
 * departments as a tree.
 */
import type { HrBranch, HrDepartment, HrJobTitle, PenaltyType } from '@server/modules/people/organization'
import type { AnyRecord } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { HrBranch, HrDepartment, HrJobTitle, PenaltyType }

export const organizationPart = storePart(
  {
    // A changed department may have moved elsewhere in the tree.
    departments: collection<HrDepartment>({ refetch: true }),
    branches: collection<HrBranch>(),
    job_titles: collection<HrJobTitle>(),
    penalty_types: collection<PenaltyType>(),
  },
  ({ departments }) => ({
    // Uses the path `/tree` below that of the departments, and expects an array as the answer.
    fetchDepartmentsTree: (params?: AnyRecord) => departments.read<HrDepartment[]>('/tree', params),
  }),
)
