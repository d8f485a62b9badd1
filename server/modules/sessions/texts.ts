/*
 * Holds the messages for refused session lines and a field's name, in English and Arabic. `{left}`
 * is replaced by the amount that remains.
 */
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  beyond_plan: ['The plan allows only {left} more of this item', 'المتبقي في الخطة من هذا الصنف: {left}'],
  not_planned: ['This item is not part of the plan', 'هذا الصنف ليس ضمن الخطة'],
  inactive: ['This consumable is no longer active', 'هذه المادة الاستهلاكية لم تعد نشطة'],
})

export const fieldNames: Record<string, Words> = { consumable: ['Consumable', 'المادة الاستهلاكية'] }
