/*
 * Holds the messages about leads, each in English and then in Arabic. Names in braces are
 * placeholders that the caller fills, such as the count after linking or reassigning.
 */
import { defineTexts, type Words } from '../../core/texts'

/**
 * A placeholder must be spelled alike in both languages and in the code that fills it: linking and
 * reassigning both pass `count`.
 */
export const texts = defineTexts({
  too_many: [
    'At most {count} leads can be handled at once',
    'الحد الأقصى للعملاء المستهدفين في المرة الواحدة: {count}',
  ],
  none_in_range: [
    'None of your unlinked leads is in this range',
    'لا يوجد في هذا النطاق أي من عملائك المستهدفين غير المرتبطين',
  ],
  of_other_lead: ['{field} already belongs to lead {id}', 'قيمة حقل {field} مستخدمة لدى العميل المستهدف رقم {id}'],
  only_own: [
    'Only somebody who may reassign leads can enter them for others',
    'لا يسجل العملاء المستهدفين لغيره إلا من لديه صلاحية إعادة تخصيصهم',
  ],
  would_repeat: [
    'Some of these leads repeat a customer or miss something that a customer needs. Please verify them again',
    'بعض هؤلاء العملاء المستهدفين مكرر أو تنقصه بيانات يحتاج إليها العميل. يرجى التحقق مرة أخرى',
  ],
  linked: ['Leads linked to new customers: {count}', 'تم ربط العملاء المستهدفين بعملاء جدد، وعددهم: {count}'],
  given_one: ['{member} has given you the lead {name}', 'أسند إليك {member} العميل المستهدف {name}'],
  given_many: ['{member} has given you {count} leads', 'أسند إليك {member} عملاء مستهدفين، وعددهم {count}'],
  reassigned: ['Leads reassigned: {count}', 'تمت إعادة تخصيص العملاء المستهدفين، وعددهم: {count}'],
})

/**
 * Labels for fields, keyed by the name of the column and in the same order of languages as the
 * messages.
 */
export const fieldNames: Record<string, Words> = {
  cost_amount: ['Cost Amount', 'قيمة التكلفة'],
}
