/*
 * Holds a refusal text of the planner and the labels of its input fields, each in English and then
 * in Arabic.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  planned_already: ['This item has a plan already', 'لهذا الصنف خطة بالفعل'],
})

export const fieldNames = defineTexts({
  start_year: ['Start Year', 'سنة البداية'],
  opening_planned_amount: ['Opening Planned Quantity', 'الكمية المخططة أول المدة'],
  opening_actual_amount: ['Opening Actual Quantity', 'الكمية الفعلية أول المدة'],
  attended_at: ['Attended', 'حضر'],
  left_at: ['Left', 'غادر'],
})
