/*
 * Supplies the wording that purchase documents use, with an English and an Arabic version of every
 * text. One table covers messages: a notification about a waiting request, refused amounts, and
 * changes that a document's state or its receiving note rules out. The other names input fields.
 * Both are plain data read by key, so a wording can change freely, while a renamed key must also
 * change wherever it is used.
 */
import { defineTexts, type Words } from '../../core/texts'

/**
 * English comes first and Arabic second in each pair. Both versions carry the same placeholders,
 * such as {quantity} in more_than_received, so a new or renamed one belongs in both, and in the
 * code that supplies its value.
 */
export const texts = defineTexts({
  waits_for_approval: ['Purchase request #{id} is waiting for your approval', 'طلب الشراء رقم {id} في انتظار موافقتك'],
  above_hundred: ['This cannot be more than 100', 'لا يمكن أن تزيد القيمة على 100'],
  discount_too_high: ['The discount cannot be more than the amount', 'لا يمكن أن يزيد الخصم على القيمة'],
  advance_too_high: [
    'The advance payment cannot be more than the total',
    'لا يمكن أن تزيد الدفعة المقدمة على الإجمالي',
  ],
  subtotal_too_low: ['The subtotal must be at least 1', 'يجب ألا يقل الإجمالي الفرعي عن 1'],
  canceled: ['This document is canceled and cannot be changed', 'هذا المستند ملغى ولا يمكن تعديله'],
  published: ['This document is published and cannot be changed', 'هذا المستند معتمد ولا يمكن تعديله'],
  has_notes: [
    'Goods have moved for this document. Please delete its stock transactions first',
    'لهذا المستند حركات مخزنية. يرجى حذفها أولًا',
  ],
  received: [
    'Goods of this document have been received, so they and the supplier must stay on it',
    'استُلمت أصناف من هذا المستند، لذا لا يمكن إنقاصها أو تغيير المورد',
  ],
  needs_note: [
    'Purchase invoices control the costing, so each must be made from a receiving note',
    'فواتير المشتريات تتحكم في التكلفة، لذا يجب إنشاء كل فاتورة من إذن استلام',
  ],
  unfit_note: ['Only a completed receiving note can be billed', 'لا يمكن إنشاء فاتورة إلا لإذن استلام مكتمل'],
  billed_already: ['This receiving note already has a purchase invoice', 'لإذن الاستلام هذا فاتورة مشتريات بالفعل'],
  other_supplier: ['The receiving note is of another supplier', 'إذن الاستلام يخص موردًا آخر'],
  more_than_received: [
    'The receiving note has only {quantity} of this item',
    'كمية هذا الصنف في إذن الاستلام {quantity} فقط',
  ],
  note_is_billed: [
    'This note is billed in purchase invoice #{number}. Please cancel that first',
    'صدرت لهذا الإذن فاتورة المشتريات رقم {number}. يرجى إلغاؤها أولًا',
  ],
  come_by_note: ['The goods come into stock by a receiving note', 'تدخل البضاعة إلى المخزون بإذن استلام مخزني'],
  not_published: ['Only a published invoice can be settled', 'لا يمكن تسوية إلا فاتورة معتمدة'],
  request_ordered: ['This purchase request already has an order', 'لطلب الشراء هذا أمر شراء بالفعل'],
})

/**
 * The keys are names of fields, not of messages. Because the type accepts every string as a key,
 * the compiler does not notice a misspelled one.
 */
export const fieldNames: Record<string, Words> = {
  adv_payment_details: ['Advance Payment Method', 'طريقة سداد الدفعة المقدمة'],
  adv_payment_value: ['Advance Payment', 'الدفعة المقدمة'],
  invoice_number: ['Invoice Number', 'رقم الفاتورة'],
  due_days: ['Due Days', 'أيام الاستحقاق'],
  other_cost: ['Other Cost', 'تكاليف أخرى'],
  request_id: ['Request', 'الطلب'],
}
