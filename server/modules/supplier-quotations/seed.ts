/*
 * Creates sample quotations by posting them as team members, so they pass the same checks as real
 * ones. The grants come first because the posts depend on them.
 */
import { eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { baseCurrency } from '../common/exchange-rates'
import { projects } from '../projects/tables'
import { suppliers } from '../suppliers/tables'
import { supplierQuotationsPath } from './quotations'

const notes = ['Delivery within three weeks, assembly included.', 'السعر شامل النقل وساري لمدة شهر.', null]

export const sample = async ({ db, as, grant, memberId, random }: Seeding) => {
  for (const seller of ['karim', 'sara'] as const) await grant(seller, { quotations: [] })
  await grant('mona', { quotations: [], crm: ['crm_delete_supplier_quotations'] })
  // The price derives from the project's amount and takes on the supplier's currency, hence only
  // suppliers in the base currency.
  const sources = await db
    .select()
    .from(suppliers)
    .where(eq(suppliers.currency, await baseCurrency({ db })))
    .orderBy(suppliers.id)
  const priced = (await db.select().from(projects).orderBy(projects.id)).filter(({ state }) => state !== 'possible')
  const karim = await memberId('karim')

  for (const [index, project] of priced.entries()) {
    const on = new Date(project.created_at.getTime() + 4 * 86_400_000)
    // Between 55 and 75 percent of the expected amount, to the nearest 50: 1230 with a random 0.5
    // gives 799.5, then 800.
    await as(project.member_id === karim ? 'karim' : 'sara', { on }).post(supplierQuotationsPath, {
      project_id: project.id,
      supplier_id: sources[index % sources.length].id,
      price: Math.round((project.expected_finish_amount * (0.55 + random() * 0.2)) / 50) * 50,
      notes: notes[index % notes.length],
    })
  }
}
