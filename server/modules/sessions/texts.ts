import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  beyond_plan: ['The plan allows only {left} more of this item', 'المتبقي في الخطة من هذا الصنف: {left}'],
  not_planned: ['This item is not part of the plan', 'هذا الصنف ليس ضمن الخطة'],
  inactive: ['This consumable is no longer active', 'هذه المادة الاستهلاكية لم تعد نشطة'],
  ordered: ['This plan already has a sales order', 'لهذه الخطة أمر مبيعات بالفعل'],
  other_customer: [
    'A plan and its sales order must have the same customer',
    'يجب أن يكون عميل الخطة هو نفسه عميل أمر المبيعات',
  ],
})

export const fieldNames: Record<string, Words> = { consumable: ['Consumable', 'المادة الاستهلاكية'] }
