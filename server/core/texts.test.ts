/*
 * Checks the names that fields get in labels and refusals. It uses the client's real shared texts,
 * so a changed wording there can break these expectations.
 */
import { expect, it } from 'vitest'
import { fieldLabel, nameFields, say, speakingFor } from './texts'

// `constructor` stands for words that a plain object would seem to know by inheritance.
it.each([
  ['first_name', 'First Name', 'الاسم الأول'],
  ['branch_id', 'Branch', 'الفرع'],
  ['state_id', 'Governorate', 'المحافظة'],
  ['permission_set_id', 'Permission Set', 'مجموعة الصلاحيات'],
  ['shoe_size', 'shoe size', 'shoe size'],
  ['constructor', 'constructor', 'constructor'],
])('names the field "%s"', (field, english, arabic) =>
  expect([fieldLabel('en', field), fieldLabel('ar', field)]).toEqual([english, arabic]),
)

// `sale_price` has a shared name, so the app's own counts only inside `speakingFor`; `tank` has
// none and takes the app's name everywhere.
it('calls a field as the app does that answers', () => {
  const names: Parameters<typeof nameFields>[0] = { sale_price: ['Sales Offer', 'عرض'], tank: ['Fuel Tank', 'خزان'] }
  nameFields(names)
  const heads = () => ['sale_price', 'tank'].map(field => fieldLabel('en', field))
  expect([heads(), speakingFor(names, heads)]).toEqual([
    ['Selling Price', 'Fuel Tank'],
    ['Sales Offer', 'Fuel Tank'],
  ])
})

it('refuses a missing record by its name, not by its id', () => {
  const refused = ['customer_id', 'items.2.item_id', 'state_id'].map(field => say('en', 'required', field))
  expect(refused).toEqual(['Customer is required', 'Item is required', 'Governorate is required'])
})
