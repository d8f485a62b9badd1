/*
 * Holds the messages that the items module shows to users, in English and Arabic. Other code picks
 * a message by its key, so renaming a key breaks its users.
 */
import { defineTexts } from '../../core/texts'

/**
 * In each pair English comes first and Arabic second. Words in braces, such as `{count}`, are
 * places for values and must be spelled the same in both languages, or one of them would show the
 * placeholder instead of the value.
 */
export const texts = defineTexts({
  commission_fixed: [
    'Commissions are set by those who may manage targets and have none themselves',
    'لا يحدد العمولات إلا من لديه صلاحية إدارة الأهداف وليس له هدف',
  ],
  above_hundred: ['A percentage cannot be above 100', 'لا يمكن أن تزيد النسبة على 100'],
  has_been_stocked: [
    'This item has been in stock, so it cannot become a service',
    'سبق تخزين هذا الصنف، ولا يمكن تحويله إلى خدمة',
  ],
  price_fixed: [
    'You have to sell at this price, so you cannot change it',
    'عليك البيع بهذا السعر، لذا لا يمكنك تغييره',
  ],
  other_id: [
    '{field} belongs to an item with another name. Leave it empty to add a new item',
    '{field} يخص صنفًا باسم آخر. اتركه فارغًا لإضافة صنف جديد',
  ],
  known_item: [
    'This item is already there. Write its code to change it, or a new code to add another one',
    'هذا الصنف موجود بالفعل. اكتب كوده لتعديله، أو كودًا جديدًا لإضافة صنف آخر',
  ],
  one_pdf: ['The catalog must be one PDF file', 'يجب أن يكون الكتالوج ملف PDF واحدًا'],
  contains_itself: [
    'An item cannot go into itself, not even through another item',
    'لا يمكن أن يدخل الصنف في تكوين نفسه، ولو عن طريق صنف آخر',
  ],
  prices_lost: [
    'No price was changed: this rule would bring the price of these items to 0 or below: {names}',
    'لم يتغير أي سعر: هذه القاعدة تجعل سعر هذه الأصناف 0 أو أقل: {names}',
  ],
  repriced: ['Prices changed: {count}', 'تم تغيير الأسعار، وعددها: {count}'],
})
