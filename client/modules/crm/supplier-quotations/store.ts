/*
 * Defines the supplier quotations as a part that `useCrmStore` joins.
 */
import type { CrmSupplierQuotation } from '@server/modules/supplier-quotations/quotations'
import { collection, storePart } from '@/core/store'

export const supplierQuotationsPart = storePart({ supplier_quotations: collection<CrmSupplierQuotation>() })
