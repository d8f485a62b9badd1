import type { Context } from '../../core/context'
import { finderOf, repeats, spreadsheetImport, type Cells } from '../../core/import'
import { readInput } from '../../core/input'
import { insertAll, raiseCreated } from '../../core/rows'
import { currencies } from '../central/tables'
import { baseCurrency } from '../common/exchange-rates'
import { areas } from '../common/tables'
import { contactsIn, readContacts } from '../customers'
import { supplierRecord } from './record'
import { supplierContacts, suppliers } from './tables'

const required = ['name', 'contact_name', 'contact_phone', 'area'] as const
const plain = ['website', 'location', 'tax_card', 'commercial_record', 'notes'] as const
const optional = ['contact_email', 'type', 'currency', ...plain] as const

const types = [
  { type: 'products', name: { en: 'Products', ar: 'منتجات' } },
  { type: 'services', name: { en: 'Services', ar: 'خدمات' } },
]

const reader = async (context: Context) => {
  const { db, member } = context
  const base = await baseCurrency(context)
  const areaNamed = finderOf(await db.select().from(areas))
  const currencyNamed = finderOf(await db.select().from(currencies), ({ code }) => [code])
  const typeNamed = finderOf(types)
  // Importing the same file twice must not double the list.
  const isTaken = repeats((await db.select({ name: suppliers.name }).from(suppliers)).map(({ name }) => name))

  return async (cells: Cells<(typeof required)[number] | (typeof optional)[number]>) => {
    const area = areaNamed(cells.area)
    const currency = currencyNamed(cells.currency || base)?.code
    const type = typeNamed(cells.type)?.type ?? cells.type
    const values = await readInput(
      context,
      suppliers,
      ['name', 'type', ...plain],
      { ...cells, type },
      {
        errors: {
          ...(cells.name && isTaken(cells.name) && { name: 'taken' }),
          ...(!area && { area: cells.area ? 'missing_record' : 'required' }),
          ...(!currency && { currency: 'wrong' }),
        },
      },
    )
    const contacts = await readContacts(context, contactsIn(cells))
    const supplier = { ...values, currency, area_id: area!.id, member_id: member!.id } as typeof suppliers.$inferInsert
    return { supplier, contacts }
  }
}

export default spreadsheetImport('modules/common/resources/suppliers/import', {
  required,
  optional,
  reader,
  async store(context, rows) {
    const stored = await insertAll(
      context,
      suppliers,
      rows.map(({ supplier }) => supplier),
    )
    await insertAll(
      context,
      supplierContacts,
      rows.flatMap(({ contacts }, index) => contacts.map(contact => ({ ...contact, supplier_id: stored[index].id }))),
    )
    await raiseCreated(context, supplierRecord, stored)
  },
})
