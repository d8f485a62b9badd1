/*
 * Sets up a company for tests of buying and returns functions that act on it. The records are
 * inserted directly as the owner, and the functions share them: `line` makes entries for
 * `document`, whose result can go to `send`, and the document in the answer can be passed to `pay`
 * or `receive`. Payments go through the API, whereas stock is moved by calling `moveStock`.
 */
import { expect } from 'vitest'
import { workingBranch } from '../core/branch-numbers'
import { asOwner } from '../core/callers'
import { areas } from '../modules/common/tables'
import { items } from '../modules/items/tables'
import { settings } from '../modules/settings/tables'
import { moveStock } from '../modules/stock'
import { warehouses, type Note } from '../modules/stock/tables'
import { suppliers } from '../modules/suppliers/tables'
import { company } from './suite'

type Document = { id: number; model_name: string }

/** A company with a supplier, a lamp and a warehouse, and short functions for buying. */
export const purchasing = async () => {
  const here = await company()
  const { owner } = here
  const { supplier, item, warehouse } = await asOwner(here, async context => {
    const { db } = context
    // The area comes first, because the supplier refers to it.
    const [area] = await db
      .insert(areas)
      .values({ name: { en: 'Dokki', ar: 'الدقي' }, country_code: 'EG' })
      .returning()
    const [supplier] = await db
      .insert(suppliers)
      .values({ name: 'Supplier', currency: 'EGP', area_id: area.id })
      .returning()
    const [item] = await db.insert(items).values({ name: 'Lamp' }).returning()
    const [warehouse] = await db
      .insert(warehouses)
      .values({ name: 'Main', branch_id: await workingBranch(context), display_id: 99 })
      .returning()
    return { supplier, item, warehouse }
  })
  // Shared by `receive` and `change`, so that a changed note is sent with the same type, warehouse
  // and supplier.
  const receipt = { type: 'receiving_note', warehouse_id: warehouse.id, target_id: supplier.id } as const

  return {
    here,
    owner,
    supplier,
    warehouse,
    // Fails the test unless the answer reports success, with the path in the message. `pay`
    // returns the raw answer instead, so its caller has to check the status.
    async send(path: string, body: object) {
      const answer = await owner.post(path, body)
      expect(answer.body, path).toMatchObject({ status: 'success' })
      return answer.body.data
    },
    line: (quantity: number, price: number, more = {}) => ({ item_id: item.id, quantity, price, ...more }),
    document: (items: object[]) => ({
      supplier_id: supplier.id,
      start_date: new Date(),
      currency: 'EGP',
      currency_rate: 1,
      payment_type: 'cash',
      is_draft: false,
      items,
    }),
    pay: ({ id }: Document, amount: number) =>
      owner.post('modules/general-finances/payments', { type: 'pms_invoices', payable_id: id, amount }),
    // Without `from` the note refers to no document.
    receive: (quantity: number, from?: Document, cost?: number, source_line_id?: number) =>
      asOwner(here, context =>
        moveStock(context, {
          ...receipt,
          reference: from && { type: from.model_name, id: from.id },
          lines: [{ item_id: item.id, quantity, cost, source_line_id }],
        }),
      ),
    // Passes the id of an existing note with a single line, without the reference and cost that
    // `receive` may have given.
    change: ({ id }: Note, quantity: number) =>
      asOwner(here, context => moveStock(context, { ...receipt, id, lines: [{ item_id: item.id, quantity }] })),
    takeOverCosting: () =>
      asOwner(here, ({ db }) => db.insert(settings).values({ group: 'pms', key: 'pms_costing_takeover', value: true })),
  }
}
