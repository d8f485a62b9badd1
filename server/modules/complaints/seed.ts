/*
 * Fills the app with sample complaints by posting them as the members themselves, at dates in the
 * past. Each entry of the list becomes one complaint, and its follow-ups are then posted under the
 * id that came back. Because the entries go through the endpoints, they meet the same checks as
 * real requests.
 */
import type { Seeding } from '../../core/seeding'
import { areas } from '../common/tables'
import type { Customer } from '../customers'
import { complaintsPath } from './complaints'

/** For each: how many days ago it came, how many days it took, the complaint, the answer, and the follow-up. */
const grievances: [age: number, took: number | null, said: string, answered: string, follows?: string[][]][] = [
  [
    290,
    3,
    'Two chairs arrived with scratched arms.',
    'Both chairs were replaced.',
    [['When will they come?', 'On Tuesday morning.']],
  ],
  [240, 1, 'الفاتورة لا تتضمن الخصم المتفق عليه.', 'تم إصدار إشعار خصم بالفرق.'],
  [
    180,
    9,
    'The printer jams on double-sided jobs.',
    'The roller was changed under warranty.',
    [
      ['It jammed again after the visit.', 'A new roller has been ordered.'],
      ['It works well now.', 'We will close the complaint.'],
    ],
  ],
  [130, 2, 'تأخر التوصيل ثلاثة أيام عن الموعد.', 'اعتذرنا للعميل وتم إعفاؤه من رسوم التوصيل.'],
  [85, 5, 'A box of toner was missing from the delivery.', 'The box was sent by courier.'],
  [50, 4, 'إحدى الشاشات لا تعمل.', 'تم استبدال الشاشة.', [['نحتاج إلى شاشة مؤقتة.', 'سنرسلها مع المندوب غدًا.']]],
  [
    19,
    null,
    'The drawers of one desk do not lock.',
    'A technician will visit.',
    [['Nobody has come yet.', 'The visit is booked for Sunday.']],
  ],
  [9, null, 'لم يصلنا كشف الحساب منذ شهرين.', 'تم تحويل الطلب إلى الحسابات.'],
  [0, null, 'The paper is thinner than the sample.', 'We are checking the batch with the supplier.'],
]

export const sample = async ({ db, as, grant, daysAgo, pick }: Seeding) => {
  await grant('karim', { crm: ['crm_delete_complaints'] })
  await grant('mona', { crm: ['crm_delete_complaints_all'] })
  // She may find the customer and his invoice, whoever made the sale.
  await grant('layla', { crm: ['crm_delete_complaints'], invoices: ['invoices_view_others_reports'] })
  const places = await db.select().from(areas)

  for (const [index, [age, took, description, response, follows = []]] of grievances.entries()) {
    // The position in the list decides who enters the complaint: entries 0, 4 and 8 go to karim, 1
    // and 2 to layla, 3 to sara.
    const name = (['karim', 'layla', 'layla', 'sara'] as const)[index % 4]
    const seller = as(name, { on: daysAgo(age) })
    const all = await seller.get<Customer[]>('modules/common/resources/customers?country_code=EG&per_page=50')
    // Leaves out customers who were entered after the complaint's date, so that no complaint is
    // older than its customer.
    const known = all.filter(({ created_at }) => new Date(created_at) < daysAgo(age))
    // The index wraps around the list, so 7 with 5 known customers gives number 2. With none
    // known, the remainder is NaN and the lookup undefined, and the last customer of the whole
    // list is taken instead.
    const { id: customer_id, area_id, contacts } = known[index % known.length] ?? all.at(-1)!
    // A complaint of 290 days ago that took 3 days is closed 287 days ago. When took is null,
    // spreading it adds nothing and the complaint keeps the default status.
    const { id } = await seller.post(complaintsPath, {
      customer_id,
      contacts,
      area_id: area_id ?? pick(places).id,
      description,
      response,
      ...(took && { status: 'closed', closed_at: daysAgo(age - took) }),
    })
    // Follow-ups come one day apart, starting the day after the complaint: for an age of 180 they
    // fall 179 and 178 days ago. An entry with follow-ups therefore needs an age greater than
    // their number.
    for (const [step, [description, response]] of follows.entries())
      await as(name, { on: daysAgo(age - step - 1) }).post(`${complaintsPath}/${id}/follows`, { description, response })
  }
}
