import { expect, it } from 'vitest'
import { fieldLabel, say } from './texts'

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

it('refuses a missing record by its name, not by its id', () => {
  const refused = ['customer_id', 'items.2.item_id', 'state_id'].map(field => say('en', 'required', field))
  expect(refused).toEqual(['Customer is required', 'Item is required', 'Governorate is required'])
})
