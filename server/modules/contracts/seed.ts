/*
 * Fills the app with sample contracts in an order that the data depends on. The fields come first,
 * because the templates name their keys; the templates follow, because the contracts refer to
 * them; the older contracts are approved at the end of their turn. Everything is posted as a
 * member at a past date, and so passes the usual checks.
 */
import { isAboutUnits, type ContractType } from '@contract/contracts'
import { and, eq, lt } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { keyOf } from '../common/own-fields'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { tag } from '../printing/tags'
import { realEstateItems } from '../real-estates/tables'
import { contractsPath } from './contracts'

/**
 * 'Monthly' becomes the key 'Monthly' with the value 'monthly'. The key is what people see, and
 * the value is what a contract stores.
 */
const choices = (...names: string[]) => ({ selectable: names.map(key => ({ key, value: key.toLowerCase() })) })

/**
 * The order counts: the keys that come back are later unpacked as start, months, billing and bank,
 * so a field put in between would shift them.
 */
const fields = {
  start: { name: { en: 'Start Date', ar: 'تاريخ البدء' }, type: 'date', is_required: true, is_searchable: true },
  months: { name: { en: 'Term in Months', ar: 'المدة بالأشهر' }, type: 'number' },
  billing: {
    name: { en: 'Billing', ar: 'دورية السداد' },
    type: 'select',
    contract_type: 'general',
    is_searchable: true,
    options: choices('Monthly', 'Quarterly', 'Yearly'),
  },
  bank: { name: { en: 'Financing Bank', ar: 'البنك الممول' }, contract_type: 'financing', is_searchable: true },
}

const itemColumns = {
  params: ['index', 'code', 'name', 'unit', 'price'],
  active_params: ['index', 'code', 'name', 'price'],
}

/**
 * An empty paragraph follows each one to leave a gap in print. The text goes in as HTML, so it may
 * hold tags and entities.
 */
const text = (dir: string, title: string, ...paragraphs: string[]) =>
  `<h2 dir="${dir}" style="text-align: center">${title}</h2>` +
  paragraphs.map(paragraph => `<p dir="${dir}">${paragraph}</p><p><br></p>`).join('')

/**
 * Takes the field keys as arguments since they exist only after the fields are created. The
 * contracts choose a template by position, so the English one has to stay first.
 */
const templates = (start: string, months: string, billing: string) => ({
  'Supply and Maintenance Agreement': text(
    'ltr',
    `Supply and Maintenance Agreement No. ${tag('Contract ID', 'id')}`,
    `Between <strong>Nile Trading</strong> and <strong>${tag('Customer Company Name', 'customer.company_name')}</strong>, represented by ${tag('Contact Name', 'customer.primary_contact.name')}.`,
    `1. This agreement begins on ${tag('Start Date', start)} and runs for ${tag('Term in Months', months)} months. Billing: ${tag('Billing', billing)}.`,
    '2. Nile Trading supplies and maintains the following:',
    tag('Items Table', 'items', 'table', itemColumns),
    '3. Either party may end this agreement with thirty days of written notice.',
    'For Nile Trading: ____________________ &nbsp; For the customer: ____________________',
  ),
  'عقد اتفاق عام': text(
    'rtl',
    `عقد اتفاق رقم ${tag('رقم العقد', 'id')}`,
    `تم الاتفاق بين <strong>شركة النيل للتجارة</strong> و<strong>${tag('اسم العميل', 'customer.company_name')}</strong>، ويمثله ${tag('اسم جهة الاتصال', 'customer.primary_contact.name')}.`,
    `يبدأ هذا العقد في ${tag('تاريخ البدء', start)}، ومدته بالأشهر: ${tag('المدة بالأشهر', months)}.`,
    'حُرر من نسختين، بيد كل طرف نسخة للعمل بموجبها.',
    'الطرف الأول: ____________________ &nbsp; الطرف الثاني: ____________________',
  ),
})

/**
 * The position sets more than the type: even ones go to karim and odd ones to sara, and each
 * contract is 25 days younger than the one before.
 */
const types: ContractType[] = [
  'general',
  'financing',
  'general',
  'marketing',
  'real_estate_down_payment',
  'general',
  'financing',
  'general',
  'real_estate_down_payment',
  'marketing',
  'general',
  'general',
]

/** The units for each contract that is about real estate, in order. */
const about = [['PC-304'], ['PC-101'], ['PC-T'], ['PC-D1', 'PC-D2']]

export const sample = async ({ db, as, grant, memberId, daysAgo, pick }: Seeding) => {
  await grant('mona', { crm: ['crm_delete_contracts', 'crm_delete_templates'] })
  // Fields and templates date from 300 days ago, before the first contract at 280.
  const mona = as('mona', { on: daysAgo(300) })

  const keys: string[] = []
  // Posted one after another so that the keys line up with the order of the fields.
  for (const field of Object.values(fields)) keys.push(keyOf(await mona.post(`${contractsPath}/fields`, field)))
  const [start, months, billing, bank] = keys

  const templateIds: number[] = []
  for (const [name, content] of Object.entries(templates(`custom.${start}`, `custom.${months}`, `custom.${billing}`)))
    templateIds.push((await mona.post(`${contractsPath}/templates`, { name, content })).id)

  const catalog = await db.select({ id: items.id }).from(items).orderBy(items.id)
  // Finds a unit's id by its code, as ids differ between databases while the list above names
  // codes.
  const unitIds = new Map((await db.select().from(realEstateItems)).map(({ code, id }) => [code, id]))
  // A copy, because the loop takes lists off the front and would otherwise empty the shared one.
  // There must be a list for each type that is about units; if they ran out, shift would return
  // undefined and the map would fail.
  const subjects = [...about]
  const approvers_ids = [await memberId('mona')]
  for (const [index, type] of types.entries()) {
    const seller = index % 2 ? 'sara' : 'karim'
    // Runs from 280 days for the first contract down to 5 for the twelfth. A thirteenth would get
    // -20 and lie in the future.
    const age = 280 - index * 25
    // Only the seller's own customers who were entered before the contract's date qualify, so
    // every seller needs at least one as old as his oldest contract.
    const own = await db
      .select({ id: customers.id })
      .from(customers)
      .where(and(eq(customers.member_id, await memberId(seller)), lt(customers.created_at, daysAgo(age))))
      .orderBy(customers.id)
    // The same item may be picked twice; saving drops duplicates, so a contract can end up with
    // fewer than three. Values are sent for all four fields whatever the type, and those that
    // belong to another type are not kept.
    const { id } = await as(seller, { on: daysAgo(age) }).post(contractsPath, {
      type,
      customer_id: pick(own).id,
      template_id: templateIds[type === 'general' ? 0 : 1],
      approvers_ids,
      real_estate_item_ids: isAboutUnits(type) ? subjects.shift()!.map(code => unitIds.get(code)) : [],
      items_ids: [pick(catalog).id, pick(catalog).id, pick(catalog).id],
      custom: {
        [start]: daysAgo(age - 7, 12).toISOString(),
        [months]: pick(['6', '12', '24']),
        [billing]: pick(fields.billing.options.selectable).value,
        [bank]: pick(['Delta Commercial Bank', 'بنك الوادي']),
      },
    })
    // The first nine contracts, aged 280 to 80 days, are approved two days after they were made.
    // The last three, at 55, 30 and 5 days, are left waiting for approval.
    if (age > 70) await as('mona', { on: daysAgo(age - 2) }).put(`${contractsPath}/${id}/approve`)
  }
}
