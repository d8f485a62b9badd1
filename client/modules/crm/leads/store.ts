/*
 * Adds the actions for leads to the store: reloading, deleting, importing, reassigning and
 * linking. The linking actions share one helper, which hands back duplicates instead of the
 * server's whole answer.
 */
import type { LeadDuplicate } from '@contract/leads'
import type { CrmLead, CrmLeadReferralCost } from '@server/modules/leads/record'
import type { AnyRecord, Id } from '@/core/crud'
import { buildFormData } from '@/core/http'
import { collection, storePart } from '@/core/store'

type Range = { idFrom: number; idTo: number }

export const leadsPart = storePart(
  { leads: collection<CrmLead>(), lead_referral_costs: collection<CrmLeadReferralCost>() },
  ({ leads }) => {
    // Unwraps `data`, so callers get a plain list and can test its length. A failed request
    // rejects.
    const duplicatesOf = async (action: string, request: object) =>
      (await leads.send<{ data: LeadDuplicate[] }>(action, request)).data

    return {
      /** Reads the lead from the server and updates its row. */
      reloadLead: (id: Id) => leads.get(id, {}, { forceFetch: true, crudUpdate: true }),
      deleteLeadBulk: (ids: Id[]) => leads.destroy(ids, true),
      // Sent as form data, because a file can't be carried in JSON.
      importLeads: (file: Blob) => leads.send('/import', buildFormData({ file })),
      reassignLeads: (request: AnyRecord) => leads.send('/reassign', request),
      /** These return the duplicates that were left out. */
      linkLeads: (ids: Id | Id[]) => duplicatesOf('/link', { ids: [ids].flat() }),
      linkBulkLead: (request: Range & { skip_duplicate: boolean }) => duplicatesOf('/bulk-link', request),
      // Takes either a span of ids or single ones, unlike `linkBulkLead`, which takes a span only.
      linkBulkLeadDuplicationVerify: (chosen: Range | { ids: Id[] }) => duplicatesOf('/bulk-link/verify', chosen),
    }
  },
)
