/*
 * Defines the collections for complaints and their follow-ups. The address of the follow-ups
 * contains `{complaint_id}`, so requests for them have to supply that id.
 */
import type { CrmComplaint, CrmComplaintFollow } from '@server/modules/complaints/record'
import type { Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export const complaintsPart = storePart(
  {
    complaints: collection<CrmComplaint>(),
    complaint_follows: collection<CrmComplaintFollow>({
      path: '/complaints/{complaint_id}/follows',
      listUpdate: false,
    }),
  },
  ({ complaints }) => ({
    /** Reads the complaint from the server and updates its row. */
    reloadComplaint: (id: Id) => complaints.get(id, {}, { forceFetch: true, crudUpdate: true }),
  }),
)
