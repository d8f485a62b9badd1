/*
 * Holds what the invoices module says to people, each entry as a pair with English first and
 * Arabic second. The position in the pair is the one mark of the language, so swapping the two
 * would show the wrong one without an error. The first table has whole sentences: reasons for
 * refusals, hints about warehouse notes and confirmations. The second has short labels for single
 * fields. Code refers to an entry by its key, so wording can change freely while a renamed key
 * must change wherever it is used.
 */
import { defineTexts } from '../../core/texts'

/**
 * Two of these have slots in braces: returned_too_many takes {item} and {sold}, and not_handed_out
 * takes {item}, {number} and {left}. Both languages must hold the same slots, spelled alike,
 * though their order in the sentence may differ, as it would in any translation.
 */
export const texts = defineTexts({
  canceled: ['The document has been canceled', 'تم إلغاء المستند'],
  frozen: ['A canceled document cannot be changed', 'لا يمكن تعديل مستند ملغى'],
  keeps_origin: [
    'This invoice charges the record that it was made from, so it stays with it. Cancel the invoice instead',
    'هذه الفاتورة مرتبطة بالسجل الذي أنشئت منه ولا يمكن فصلها عنه. يمكنك إلغاء الفاتورة بدلًا من ذلك',
  ],
  discount_too_high: ['The discount is more than the amount', 'الخصم أكبر من المبلغ'],
  before_start: ['The period ends before it begins', 'تنتهي الفترة قبل أن تبدأ'],
  order_drafted: [
    'A draft invoice has been made for this order. Please cancel that first',
    'توجد مسودة فاتورة لهذا الأمر. يرجى إلغاؤها أولًا',
  ],
  order_deleted: [
    'The sales order of this draft has been deleted, so the draft can only be canceled',
    'تم حذف أمر المبيعات الخاص بهذه المسودة، لذا لا يمكن إلا إلغاؤها',
  ],
  unfit_reference: ['Only a published sales invoice can be returned', 'لا يمكن عمل مرتجع إلا لفاتورة مبيعات معتمدة'],
  as_invoice: [
    'A return keeps the customer and the currency of its invoice',
    'يجب أن يطابق المرتجع فاتورته في العميل والعملة',
  ],
  has_returns: [
    'This invoice has returns or credit notes. Please cancel them first',
    'لهذه الفاتورة مرتجعات أو إشعارات خصم. يرجى إلغاؤها أولًا',
  ],
  returned_too_much: [
    'Returns and credit notes would be more than the total of their invoice',
    'ستتجاوز المرتجعات وإشعارات الخصم إجمالي فاتورتها',
  ],
  returned_too_many: [
    'More of "{item}" would be returned than the invoice has sold ({sold})',
    'ستتجاوز الكمية المرتجعة من "{item}" الكمية المباعة في الفاتورة ({sold})',
  ],
  has_notes: [
    'Warehouse notes have been made for this document. Please cancel them first',
    'تم إنشاء أذون مخزنية لهذا المستند. يرجى إلغاؤها أولًا',
  ],
  not_handed_out: [
    'Left to bill of "{item}" in service order {number}: {left}. Others take a line of their own',
    'المتبقي للفوترة من "{item}" في أمر الخدمة {number}: {left}. أضف غير ذلك في بند مستقل',
  ],
  takes_no_note: ['This document takes no such warehouse note', 'لا يمكن إنشاء هذا الإذن المخزني لهذا المستند'],
  leave_by_note: ['The goods leave the stock by a delivery note', 'تخرج البضاعة من المخزون بإذن صرف مخزني'],
  back_by_note: [
    'The goods come back into stock by a customer return note',
    'تعود البضاعة إلى المخزون بإذن مرتجع عميل',
  ],
  note_made: ['The warehouse note is up to date', 'تم تحديث الإذن المخزني'],
  not_to_mail: [
    'Only published documents of a customer can be sent by mail',
    'لا يمكن أن يُرسل بالبريد سوى مستند معتمد يخص عميلًا',
  ],
  not_to_sign: [
    'Only published invoices, returns and credit notes can be signed',
    'لا يمكن توقيع سوى الفواتير والمرتجعات وإشعارات الخصم المعتمدة',
  ],
  signed_already: ['This document has been signed already', 'تم توقيع هذا المستند من قبل'],
  signed: ['The signature has been recorded', 'تم تسجيل التوقيع'],
  mailed: ['The email is on its way', 'جارٍ إرسال البريد الإلكتروني'],
})

/**
 * The keys here are names of fields, not of messages. Both from_email and to_email are labelled
 * just "Email", so a message that shows the label alone does not tell which of the two it means.
 */
export const fieldNames = defineTexts({
  invoice_date: ['Issue Date', 'تاريخ الإصدار'],
  from_email: ['Email', 'البريد الإلكتروني'],
  to_email: ['Email', 'البريد الإلكتروني'],
  send_emails: ['Recipients', 'المستلمون'],
  other_entries: ['Other Entries', 'قيود أخرى'],
  currency_shipping_cost: ['Shipping Cost', 'تكلفة الشحن'],
  total_discount_value: ['Discount', 'الخصم'],
})
