/*
 * Imports suppliers from a spreadsheet. `reader` loads the lists to compare with beforehand and
 * returns a function that turns the cells of a row into the fields of a supplier, noting faults by
 * column in `wrong`. The results go into `supplierResource`.
 */
import { finderOf, named, readerOf, repeats, spreadsheetImport } from '../../core/import'
import { fieldLabel } from '../../core/texts'
import { currencies } from '../central/tables'
import { baseCurrency } from '../common/exchange-rates'
import { areas } from '../common/tables'
import { contactsIn } from '../customers'
import { supplierResource, suppliersPath } from './suppliers'
import { suppliers } from './tables'

/** Also the words that files made for former versions use. */
const types = Object.entries({ products: 'منتجات', services: 'خدمات' }).map(([type, former]) => [
  type,
  [fieldLabel('en', type), fieldLabel('ar', type), former],
])

export default spreadsheetImport(`${suppliersPath}/import`, {
  required: ['name', 'contact_name', 'contact_phone', 'area'],
  // prettier-ignore
  optional: [
    'contact_email', 'type', 'currency', 'website', 'location', 'tax_card', 'commercial_record', 'notes',
  ],
  async reader(context) {
    const { db } = context
    const base = await baseCurrency(context)
    const areaNamed = finderOf(await db.select().from(areas))
    // Currencies are matched by their code.
    const currencyNamed = finderOf(await db.select().from(currencies), ({ code }) => [code])
    // Turns the words for a type, in either language, into its key: `منتجات` stands for
    // `products`.
    const typeNamed = readerOf(Object.fromEntries(types))
    // Importing the same file twice must not double the list.
    const isTaken = repeats((await db.select({ name: suppliers.name }).from(suppliers)).map(({ name }) => name))

    return (cells, wrong) => {
      if (cells.name && isTaken(cells.name)) wrong.name = 'taken'
      if (!cells.area) wrong.area = 'required'
      // The cells are spread first so that the looked-up type and currency replace the words typed
      // in. A blank currency becomes the base currency, while an unknown one leaves the field
      // undefined.
      return {
        ...cells,
        type: typeNamed(cells.type),
        currency: cells.currency ? named(cells, 'currency', currencyNamed, wrong)?.code : base,
        area_id: named(cells, 'area', areaNamed, wrong)?.id,
        contacts: contactsIn(cells),
      }
    }
  },
  into: supplierResource,
})
