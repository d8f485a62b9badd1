import type { QuotationStage } from '@contract/quotations'
import type { CrmCustomerQuotation } from '@server/modules/quotations/record'
import type { Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { CrmCustomerQuotation }

export const quotationsPart = storePart(
  { customer_quotations: collection<CrmCustomerQuotation>() },
  ({ customer_quotations: quotations }) => ({
    /** From the server and into its row: others price and approve it meanwhile. */
    getCustomerQuotation: (id?: Id | null) => quotations.get(id, {}, { forceFetch: true, crudUpdate: true }),
    updateCustomerQuotationStage: (id: Id, stage: QuotationStage) =>
      quotations.updateParam({ id }, 'stage', stage, { stage }),
  }),
)
