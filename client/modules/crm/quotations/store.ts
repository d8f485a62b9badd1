import type { QuotationStage } from '@contract/quotations'
import type { CrmCustomerQuotation } from '@server/modules/quotations/record'
import type { Id } from '@/core/crud'
import { collection, storePart } from '@/core/store'

export type { CrmCustomerQuotation }

export const quotationsPart = storePart(
  { customer_quotations: collection<CrmCustomerQuotation>() },
  ({ customer_quotations: quotations }) => ({
    /**
     * Always read from the server, because others may set prices and approve in the meantime. The row in the list is
     * updated.
     */
    getCustomerQuotation: (id?: Id | null) => quotations.get(id, {}, { forceFetch: true, crudUpdate: true }),
    updateCustomerQuotationStage: (id: Id, stage: QuotationStage) =>
      quotations.updateParam({ id }, 'stage', stage, { stage }),
  }),
)
