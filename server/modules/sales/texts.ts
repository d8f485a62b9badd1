/*
 * Holds the messages of the sales module as pairs of an English and an Arabic wording under a key.
 * Code picks a message by its key, as `keepUnitsFree` does when it refuses with `sold_again` and
 * status 409. A key therefore has to be renamed together with its uses, while a wording can change
 * alone.
 */
import { defineTexts } from '../../core/texts'

/**
 * English comes first and Arabic second, so a new message needs both in that order. None of these
 * has a placeholder in braces, unlike `beyond_plan` of the sessions, so nothing has to be filled
 * in before one is used. Several state a condition in words, such as the limit of 100 in
 * `above_hundred`; if such a rule changes, both wordings must change with it.
 */
export const texts = defineTexts({
  sold_again: [
    'What came back of this order has been sold or let again since, so the return stays',
    'تم بيع أو تأجير ما أُعيد من هذا الأمر مرة أخرى، لذلك يبقى المرتجع',
  ],
  above_hundred: ['This cannot be more than 100', 'لا يمكن أن تزيد القيمة على 100'],
  discount_above_line: ["The discount cannot be more than the line's amount", 'لا يمكن أن يزيد الخصم على قيمة البند'],
  below_price_floor: ['This is below the lowest price allowed', 'السعر أقل من الحد الأدنى المسموح به'],
  call_of_another: [
    "Only the call's representative can create its sales order",
    'لا يمكن إنشاء أمر مبيعات للمكالمة إلا بواسطة مندوبها',
  ],
  invoiced: ['This order has an invoice. Please cancel that first', 'لهذا الأمر فاتورة. يرجى إلغاؤها أولًا'],
  has_invoice: ['This sales order already has an invoice', 'لأمر المبيعات هذا فاتورة بالفعل'],
  invoice_differs: [
    "The invoice must have its sales order's customer and currency",
    'يجب أن يكون للفاتورة عميل أمر المبيعات وعملته',
  ],
  delivered: [
    'Goods of this order have left the warehouse, so they and the customer must stay on it',
    'صُرفت أصناف من هذا الأمر من المخزن، لذا لا يمكن إنقاصها أو تغيير العميل',
  ],
  has_order: ['This already has a sales order', 'يوجد أمر مبيعات لهذا السجل بالفعل'],
  order_of_another: [
    'A record and its sales order must have the same customer',
    'يجب أن يكون عميل السجل هو نفسه عميل أمر المبيعات',
  ],
  has_subscription: ['This sales order already has a subscription', 'لأمر المبيعات هذا اشتراك بالفعل'],
  installment_locked: [
    'This installment is paid and past, so it can only be confirmed, discounted or lowered',
    'هذا القسط مسدد وفات موعده، لذا لا يمكن إلا تأكيده أو الخصم منه أو تخفيضه',
  ],
  installment_kept: [
    'An installment that is paid and past can be deleted only by the owner, and only if it is the last',
    'لا يحذف القسط المسدد الذي فات موعده إلا المالك، وبشرط أن يكون القسط الأخير',
  ],
  only_lowered: ['The amount of an installment can only be lowered', 'لا يمكن تعديل قيمة القسط إلا بتخفيضها'],
  not_to_confirm: ['You may not confirm collections', 'ليست لديك صلاحية تأكيد التحصيلات'],
})
