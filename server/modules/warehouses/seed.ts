/*
 * Builds sample warehouse data by posting to the API paths as chosen members on past days, and
 * reads the database directly just to look up areas, items and customers, which must exist
 * beforehand. Rights come first, then Omar opens the warehouses, Tarek writes the notes and Mona
 * asks for goods. The order matters: opening stock needs the section ids, the shop sells what a
 * transfer brought it, and the refund needs the id of its delivery.
 */
import { transactionRight, wsmTransactionTypes } from '@contract/stock-transactions'
import { firstDay, type Seeding } from '../../core/seeding'
import { areas } from '../common/tables'
import { customers } from '../customers/tables'
import { itemsPath } from '../items'
import { items } from '../items/tables'
import { base } from './access'
import { transactionsPath } from './transactions'
import { warehousesPath } from './warehouses'

/** The first stock in Cairo by section: enough for some months. Alexandria has a fifth of it. */
const shelves: Record<string, Record<string, number>> = {
  Electronics: { 'LAP-14': 20, 'LAP-15': 10, 'MON-24': 110, 'KBD-01': 100, 'PRN-LS': 30, 'TNR-85': 240 },
  Stationery: { 'PAP-A4': 500, 'PEN-BL': 180, 'FIL-LV': 800, 'KIT-01': 60 },
  Furniture: { 'CHR-ER': 120, 'DSK-14': 70 },
  Pantry: { 'COF-1K': 160, 'TEA-10': 320, 'SAN-5L': 160 },
}
/**
 * These items get one serial number per unit. The others are sent with an empty list.
 */
const numbered = ['LAP-14', 'LAP-15', 'PRN-LS']

export const sample = async ({ db, as, grant, memberId, daysAgo, branches }: Seeding) => {
  // Tarek posts the notes below, so he needs the right for their types. Without
  // `wsm_view_transactions_costs`, `makeNote` would set the costs of his opening stock to null.
  await grant('tarek', {
    wsm: [
      ...wsmTransactionTypes.map(transactionRight),
      'wsm_view_warehouses_items',
      'wsm_view_transactions_costs',
      'wsm_view_reports',
    ],
  })
  await grant('youssef', { wsm: ['wsm_view_reports', 'wsm_view_transactions_costs'] })
  await grant('mona', { wsm: ['wsm_view_warehouses_items', transactionRight('delivery_note')] })

  // One day before the opening notes, so that the warehouses and sections are older than the stock
  // in them.
  const omar = as('omar', { on: daysAgo(firstDay + 1) })
  const places = await db.select().from(areas)
  const open = async (name: string, code: string, area: string, branch_id: number, is_primary = true) => {
    const area_id = places.find(place => place.name.en === area)?.id
    const { id } = await omar.post(warehousesPath, { name, code, area_id, branch_id, is_primary })
    const member_ids = [await memberId('tarek'), await memberId('mona')]
    // Permissions belong to a membership, not to a member, so they are set with the ids that the
    // first request returns.
    for (const membership of await omar.post(`${warehousesPath}/${id}/members`, { member_ids }))
      await omar.post(`${warehousesPath}/${id}/members/${membership.id}/permissions`, {
        permissions: ['request_items'],
      })
    return id as number
  }
  const cairo = await open('Cairo Main Warehouse', 'CAI', 'Nasr City', branches[0])
  const alexandria = await open('مخزن الإسكندرية', 'ALX', 'Smouha', branches[1])
  // Cairo is already the primary warehouse of this branch, hence the `false`.
  const shop = await open('Heliopolis Shop', 'SHP', 'Heliopolis', branches[0], false)

  const catalog = new Map((await db.select().from(items)).map(item => [item.code, item]))
  const linesOf = (quantities: Record<string, number>) =>
    Object.entries(quantities).map(([code, quantity]) => ({ item_id: catalog.get(code)!.id, quantity }))
  const note = (days: number, body: object) => as('tarek', { on: daysAgo(days) }).post(transactionsPath, body)

  // The series keep the serial numbers of the two warehouses apart: `LAP-14` gets LAP14-1001 to
  // LAP14-1020 in Cairo and LAP14-2001 to LAP14-2004 in Alexandria.
  for (const [warehouse_id, share, series] of [
    [cairo, 1, 1001],
    [alexandria, 0.2, 2001],
  ]) {
    const lines = []
    for (const [name, quantities] of Object.entries(shelves)) {
      const section = await omar.post(`${warehousesPath}/${warehouse_id}/sections`, { name })
      for (const [code, most] of Object.entries(quantities)) {
        const { id, cost, tracking_method } = catalog.get(code)!
        const quantity = Math.round(most * share)
        const line = { id, quantity, custom_cost: cost, section_id: section.id, level: 'ABC'[id % 3] }
        const serials = Array.from({ length: quantity }, (_, unit) => `${code.replace('-', '')}-${series + unit}`)
        // Two lots of half the quantity, expiring 90 and 400 days from now: 320 units become 160
        // and 160.
        if (tracking_method === 'expiration')
          lines.push(...[-90, -400].map(days => ({ ...line, quantity: quantity / 2, expires_at: daysAgo(days) })))
        else lines.push({ ...line, serial_numbers: numbered.includes(code) ? serials : [] })
      }
    }
    await note(firstDay, { type: 'opening_stock', warehouse_id, items: lines })
  }

  const [buyer, other] = await db.select().from(customers).orderBy(customers.id).limit(2)
  const toShop = { type: 'transfer_note', warehouse_id: cairo, target_id: shop }
  const sold = { type: 'delivery_note', warehouse_id: shop, target_id: buyer.id }
  // The shop has no opening stock, so this transfer must come before its sales. Of its 20 kits, 8
  // and 6 are sold and 2 come back, which leaves 8 before today's note.
  await note(300, { ...toShop, items: linesOf({ 'LAP-15': 3, 'KIT-01': 20, 'PAP-A4': 30, 'TEA-10': 24 }) })
  await note(210, { ...sold, target_id: other.id, items: linesOf({ 'KIT-01': 8, 'TEA-10': 6 }) })
  const delivery = await note(64, { ...sold, items: linesOf({ 'LAP-15': 1, 'KIT-01': 6, 'PAP-A4': 10 }) })
  await note(58, {
    ...sold,
    type: 'refund_note',
    related_id: delivery.id,
    notes: 'Two kits were not needed',
    items: linesOf({ 'KIT-01': 2 }),
  })
  // `readMove` takes no state from the body, so a pending note needs a second request.
  const held = await note(0, { ...sold, target_id: other.id, items: linesOf({ 'PAP-A4': 5, 'KIT-01': 2 }) })
  await as('tarek').put(`${transactionsPath}/${held.id}/state`, { value: 'pending' })
  // The minimum is above the 60 + 12 = 72 kits that were opened in both warehouses, so the item is
  // below it even before any sale.
  await omar.put(`${itemsPath}/${catalog.get('KIT-01')!.id}`, { minimum_alert: true, minimum_amount: 80 })

  const ask = (days: number, quantities: Record<string, number>) =>
    as('mona', { on: daysAgo(days) }).post(`${base}/requests`, {
      from_warehouse_id: cairo,
      to_warehouse_id: shop,
      items: linesOf(quantities),
    })
  const served = await ask(31, { 'TNR-85': 10, 'PEN-BL': 12 })
  await as('tarek', { on: daysAgo(30) }).put(`${base}/requests/${served.id}/complete`)
  // Not completed, so that one request stays pending.
  await ask(1, { 'PAP-A4': 20, 'COF-1K': 5 })
}
