/*
 * Holds the messages with which the payments module turns a request down, each as an English
 * sentence followed by its Arabic counterpart. The shown callers pick an entry by its key and
 * throw it in a `Refusal`: with status 409 where money already booked conflicts with a change to
 * the document, and with 403 where the caller lacks the right to confirm payments. The wording
 * therefore has to fit every place that throws the same key.
 */
import { defineTexts } from '../../core/texts'

/**
 * Keep `{due}` and `{paid}` spelled alike in both languages, since one amount has to fit either
 * sentence. `below_received` goes through `belowPaid` together with the paid sum: with 100 firmly
 * paid, a new total of 80 is refused and 100 is allowed. `has_payments` has two causes in
 * `release`: firm installments of the document itself, or an order that would hold more than its
 * total after getting its installments back. `paid_is_fixed` names party and currency together
 * because `checkFirm` throws it for either.
 */
export const texts = defineTexts({
  not_payable: ['Nothing can be paid on this document', 'لا يمكن تسجيل دفعات على هذا المستند'],
  more_than_due: ['The amount is more than is due ({due})', 'المبلغ أكبر من المستحق ({due})'],
  below_paid: ['The total cannot be less than what is paid ({paid})', 'لا يمكن أن يقل الإجمالي عن المدفوع ({paid})'],
  below_received: [
    'The total cannot be less than what is paid ({paid}). Please take the last payment back first',
    'لا يمكن أن يقل الإجمالي عن المدفوع ({paid}). يرجى أولًا التراجع عن آخر دفعة',
  ],
  has_payments: [
    'This document has payments. Please remove them first',
    'توجد دفعات مسجلة على هذا المستند. يرجى حذفها أولًا',
  ],
  paid_is_fixed: [
    'This document has payments, so its party and currency cannot be changed',
    'توجد دفعات على هذا المستند، لذا لا يمكن تغيير الطرف أو العملة',
  ],
  document_currency: ["The currency must be the document's", 'يجب أن تكون العملة هي عملة المستند'],
  collected_on_invoices: [
    'Your company collects on invoices only. Please invoice this order first',
    'التحصيل في شركتك على الفواتير فقط. يرجى إصدار فاتورة لهذا الأمر أولًا',
  ],
  discount_above_amount: ['The discount cannot be more than the amount', 'لا يمكن أن يزيد الخصم على المبلغ'],
  revenue_unfit: [
    'This revenue is canceled, is of another account or currency, or has too little left',
    'سند القبض هذا ملغى، أو يخص حسابًا آخر أو عملة أخرى، أو المتبقي منه لا يكفي',
  ],
  revenue_tied: [
    'This revenue settles a document, so its amount, currency and account cannot be changed',
    'سند القبض هذا يسدد مستندًا، لذا لا يمكن تغيير مبلغه أو عملته أو حسابه',
  ],
  money_stays: [
    'This money was taken on an earlier day or by somebody else, or is confirmed. Only those who may confirm collections can lower it or take it back',
    'هذا المبلغ محصّل في يوم سابق أو بواسطة شخص آخر، أو تم تأكيده. لا يمكن تخفيضه أو التراجع عنه إلا لمن لديه صلاحية تأكيد التحصيلات',
  ],
  has_plan: [
    'There are installments that are not paid yet. Please choose “Installment”, and enter there what has been paid',
    'توجد أقساط لم تُدفع بعد. يرجى اختيار «تقسيط» وإدخال ما دُفع هناك',
  ],
  only_forgiven: [
    'This document is of an earlier day and nothing is paid here. Only those who may confirm collections can settle it by discount or withheld tax alone',
    'هذا المستند من يوم سابق ولا يوجد هنا أي مبلغ مدفوع. لا يمكن تسويته بالخصم أو الضريبة المخصومة وحدها إلا لمن لديه صلاحية تأكيد التحصيلات',
  ],
  canceled: ['This record is canceled and cannot be changed', 'هذا السجل ملغى ولا يمكن تعديله'],
  not_under_collection: ['This is not a check under collection', 'هذا ليس شيكًا تحت التحصيل'],
  same_account: ['Money cannot move from an account to itself', 'لا يمكن تحويل المبلغ من الحساب إلى نفسه'],
  payer_unclear: [
    'Several customers have this name. Please select the account',
    'يوجد أكثر من عميل بهذا الاسم. يرجى اختيار الحساب',
  ],
  supplier_account: ["Please select a supplier's account", 'يرجى اختيار حساب مورد'],
})
