import { leadSheetColumns } from '@contract/leads'
import { finderOf, spreadsheetImport } from '../../core/import'
import { invalid, type FieldErrors } from '../../core/refusal'
import { insertAll, raiseCreated } from '../../core/rows'
import { companyReader, duplicateReader, tagIdsOf } from '../customers'
import { items } from '../items/tables'
import { leadsPath } from './leads'
import { leadRecord } from './record'
import { inheritedOf, leadContacts, leadItems, leads, leadTags } from './tables'
import { texts } from './texts'

export const importLeads = spreadsheetImport(`${leadsPath}/import`, {
  required: ['company', 'contact_phone'],
  optional: leadSheetColumns,

  async reader(context) {
    const { db } = context
    const readCompany = await companyReader(context)
    const catalog = await db.select({ id: items.id, code: items.code, name: items.name }).from(items)
    const itemNamed = finderOf(catalog, ({ code, name }) => [code, name])
    const noteDuplicates = await duplicateReader(context, {
      names: () => db.select({ id: leads.id, name: leads.company }).from(leads),
      numbers: () => db.select({ id: leadContacts.lead_id, name: leadContacts.number }).from(leadContacts),
      text: texts.of_other_lead,
    })

    return async ({ company, items: wanted, ...cells }) => {
      const errors: FieldErrors = {}
      const { customer, contacts, tags } = await readCompany({ ...cells, company_name: company }, errors)
      const names = wanted.split(/[,،]/).filter(name => name.trim())
      const interests = new Set(names.map(name => itemNamed(name)?.id ?? 0))
      if (interests.has(0)) errors.items = 'missing_record'
      noteDuplicates(company, contacts, errors)
      if (Object.keys(errors).length) throw invalid(errors)
      const representative_id = customer.member_id ?? context.member!.id
      return { lead: { ...inheritedOf(customer), company, representative_id }, contacts, tags, interests }
    }
  },

  async store(context, read) {
    const stored = await insertAll(
      context,
      leads,
      read.map(({ lead }) => lead),
    )
    const tagId = await tagIdsOf(context, read)
    const ofEach = <Part>(parts: (row: (typeof read)[number]) => Part[]) =>
      read.flatMap((row, index) => parts(row).map(part => ({ ...part, lead_id: stored[index].id })))
    const contacts = ofEach(({ contacts }) => contacts)
    const tags = ofEach(({ tags }) => tags.map(name => ({ tag_id: tagId(name) })))
    const interests = ofEach(({ interests }) => [...interests].map(item_id => ({ item_id })))
    await insertAll(context, leadContacts, contacts)
    await insertAll(context, leadTags, tags)
    await insertAll(context, leadItems, interests)
    await raiseCreated(context, leadRecord, stored)
  },
})
