/*
 * Enters twelve sample projects through the endpoint, in turn as two sellers and on days in the
 * past. Each project takes a customer of its seller, and copies that customer's contacts and, if
 * there is one, the area.
 */
import type { Seeding } from '../../core/seeding'
import { areas } from '../common/tables'
import type { Customer } from '../customers'
import { projectsPath } from './projects'

/** Name, status, state, days since it was entered, days until it should end, amount and probability. */
const prospects = [
  ['New Cairo Head Office Fit-Out', 'contracted', 'in_hand', 320, -200, 185_000, 100],
  ['تجهيز فصول مدرسة المستقبل', 'contracted', 'in_hand', 270, -140, 96_000, 100],
  ['Smart Village Call Center', 'losted', 'tender', 230, -110, 240_000, 0],
  ['تأثيث عيادات الشيخ زايد', 'stopped', 'priced', 190, -75, 58_000, 10],
  ['Harbor Logistics Control Room', 'contracted', 'in_hand', 150, -45, 132_000, 100],
  ['مكتب فيلا التجمع الخامس', 'postponed', 'priced', 120, 150, 34_000, 30],
  ['University Library Reading Hall', 'in_process', 'tender', 95, -5, 210_000, 60],
  ['فرع البنك الجديد بالمنصورة', 'in_process', 'priced', 70, 0, 148_000, 75],
  ['Coworking Floor, Maadi', 'under_study', 'possible', 45, 60, 88_000, 40],
  ['قاعة تدريب النقابة', 'in_process', 'priced', 28, 35, 64_000, 80],
  ['Home Studio, Zamalek', 'under_study', 'possible', 12, 90, 22_000, 50],
  ['مقر شركة الدلتا الإداري', 'pending', 'possible', 0, 400, 300_000, 20],
] as const

/**
 * These lists are read with the index modulo 4 and 3, their lengths. A shorter list would leave
 * some projects without a name here.
 */
const owners = ['Hany Mansour', 'منى الشريف', 'Adel Fahmy', 'طارق عبد الله']
const consultants = ['Cairo Design Studio', 'دار العمارة للاستشارات', 'Axis Consultants']

export const sample = async ({ db, as, grant, daysAgo, pick }: Seeding) => {
  await grant('mona', { crm: ['crm_delete_projects'] })
  const places = await db.select().from(areas)
  const sellers = ['karim', 'sara'] as const
  const customersOf: Customer[][] = []
  // Karim's customers come at 0 and Sara's at 1, the order that `index % 2` relies on below.
  for (const seller of sellers)
    customersOf.push(await as(seller).get('modules/common/resources/customers?records_access_type=my_records'))

  for (const [index, [name, status, state, age, ahead, amount, rate]] of prospects.entries()) {
    const theirs = customersOf[index % 2]
    // A project should not be older than its customer, so only customers entered before it are
    // considered.
    const known = theirs.filter(({ created_at }) => new Date(created_at) < daysAgo(age))
    // If there are none, index % 0 is NaN and finds nothing, and the seller's last customer is
    // taken instead.
    const customer = known[index % known.length] ?? theirs.at(-1)!
    // Amounts under 40,000 count as individuals, here those of 34,000 and 22,000. The days ahead
    // are negated for daysAgo, so -200 gives a date 200 days back and 150 one that is still to
    // come.
    await as(sellers[index % 2], { on: daysAgo(age) }).post(projectsPath, {
      name,
      status,
      state,
      type: amount < 40_000 ? 'individuals' : 'companies',
      customer_id: customer.id,
      contacts: customer.contacts,
      area_id: customer.area_id ?? pick(places).id,
      owner_name: owners[index % 4],
      owner_phone: `+2010${22003400 + index * 211}`,
      consultant_name: consultants[index % 3],
      expected_finish_date: daysAgo(-ahead),
      expected_finish_amount: amount,
      expected_finish_rate: rate,
    })
  }
}
