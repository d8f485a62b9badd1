/*
 * Reads a spreadsheet of leads. The reader loads the catalog once, then turns each row into the
 * values of a lead and notes in `wrong` what cannot be accepted.
 */
import { leadSheetColumns } from '@contract/leads'
import { finderOf, spreadsheetImport } from '../../core/import'
import { companyReader, duplicateReader } from '../customers'
import { items } from '../items/tables'
import { importedLeads, leadsPath, ofLeads } from './leads'
import { texts } from './texts'

export const importLeads = spreadsheetImport(`${leadsPath}/import`, {
  required: ['company', 'contact_phone'],
  optional: leadSheetColumns,

  async reader(context) {
    const { db } = context
    const readCompany = await companyReader(context)
    const catalog = await db.select({ id: items.id, code: items.code, name: items.name }).from(items)
    const itemNamed = finderOf(catalog, ({ code, name }) => [code, name])
    const noteDuplicates = await duplicateReader(context, ofLeads, texts.of_other_lead)

    return ({ company: name, items: wanted, ...cells }, wrong) => {
      const { company, numbers } = readCompany({ ...cells, company_name: name }, wrong)
      // Splits at Latin and Arabic commas and skips blanks, so an empty cell means no items.
      const names = wanted.split(/[,،]/).filter(item => item.trim())
      // An unknown item becomes 0, which marks the row: with one known item of id 7, "CH, Sofa"
      // gives [7, 0].
      const interests = names.map(item => itemNamed(item)?.id ?? 0)
      if (interests.includes(0)) wrong.items = 'missing_record'
      noteDuplicates(name, numbers, wrong)
      return { ...company, company: name, items: interests, representative_id: company.member_id }
    }
  },
  into: importedLeads,
})
