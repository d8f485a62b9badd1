import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  category_stays: ['A category that has expenses cannot be moved', 'لا يمكن نقل تصنيف مسجلة عليه مصروفات'],
  inactive: ['{field}: the selected one is not active', '{field}: التصنيف المختار غير نشط'],
  other_category: [
    'The subcategory does not belong to the selected category',
    'التصنيف الفرعي لا يتبع التصنيف المختار',
  ],
})

export const fieldNames = defineTexts({
  subcategory_id: ['Subcategory', 'التصنيف الفرعي'],
  expense_member_id: ['Spent By', 'القائم بالصرف'],
})
