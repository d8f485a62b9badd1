/*
 * Defines the record of a supplier's quotation and the endpoints that read and write it. On a
 * write, `complete` fills in the author, the currency and the rounded price, `check` reports
 * faults by field, and `saved` attaches the files once the row has an id.
 */
import { roundMoney } from '@contract/money'
import { mostProjectFiles } from '@contract/projects'
import { one, record, type RecordFrom } from '../../core/record'
import { invalid } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { attachedFiles, attachFiles, faultOfFileCount } from '../files/record'
import { faultOfProject, projectApps, shortProject } from '../projects'
import { findVisibleSupplier, shortSupplier } from '../suppliers'
import { shortMember } from '../team/members'
import { supplierQuotations as quotations } from './tables'

export const supplierQuotationsPath = 'modules/crm/supplier-quotations'

const quotationRecord = record(quotations, {
  member: one('member_id', () => shortMember),
  supplier: one('supplier_id', () => shortSupplier),
  project: one('project_id', () => shortProject),
  files: attachedFiles(quotations),
})

export type CrmSupplierQuotation = RecordFrom<typeof quotationRecord>

/**
 * `currency` is left out of `fields` because `complete` takes it from the supplier.
 */
export const supplierQuotationResource = resource(supplierQuotationsPath, quotationRecord, {
  app: projectApps,
  fields: ['supplier_id', 'project_id', 'price', 'notes'],
  member: 'member_id',
  rights: { delete: 'crm_delete_supplier_quotations' },
  filters: ['supplier_id', 'project_id'],
  where: { date_range: (range, context) => during(quotations.created_at, range, context) },
  async complete(context, values, before) {
    enteredBy('member_id')(context, values, before)
    // The quotation gets the supplier's own currency.
    if (values.supplier_id && values.supplier_id !== before?.supplier_id) {
      // Looked up only when the supplier changes, so other edits keep the stored currency and do
      // not need the supplier to be visible to the editor.
      const supplier = await findVisibleSupplier(context, values.supplier_id)
      if (!supplier) throw invalid({ supplier_id: 'missing_record' })
      values.currency = supplier.currency
    }
    // An edit may bring only some fields, so the stored ones fill the gaps. A new price alone is
    // rounded in the stored currency.
    const { price, currency } = { ...before, ...values }
    values.price = roundMoney(price!, currency)
  },
  // A price of zero passes.
  check: async (context, values, before) => ({
    ...(values.price! < 0 && { price: 'wrong' }),
    ...(await faultOfProject(context, values, before)),
    ...faultOfFileCount(context.body.files_ids, mostProjectFiles),
  }),
  saved: (context, { id }, body) => attachFiles(context, { type: quotations, id }, body.files_ids),
})
