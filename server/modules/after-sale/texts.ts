/*
 * Holds the words of after-sale service in English and Arabic: messages about contracts, readings,
 * repairs, invoices and parts, names of fields, and words for types and periods of contracts. Each
 * entry is a pair with English first and Arabic second, and each table passes through
 * `defineTexts`. Most messages are written out here, while labels come from the client's locale
 * files, so a label changed there changes here too. A key removed from those files leaves an entry
 * here without its words.
 */
import arabic from '../../../client/locales/ar/afs.json'
import arabicShared from '../../../client/locales/ar/shared.json'
import english from '../../../client/locales/en/afs.json'
import englishShared from '../../../client/locales/en/shared.json'
import { defineTexts } from '../../core/texts'

/**
 * The position in a pair decides the language, so swapped entries would show Arabic to English
 * readers. A name in braces marks the place of a value, and both languages of a pair carry the
 * same name: `below_last` has `{last}` in both, so a renamed placeholder must change in both and
 * wherever the value is given. The refusals about charging differ in the way out they offer:
 * `charged` asks to cancel the invoice, `charged_meanwhile` to begin again from the contract,
 * `charged_since` to cancel or return the newer invoice, and `price_charged_since` offers none.
 */
export const texts = defineTexts({
  pay_first: [english.pay_contract_invoices_first, arabic.pay_contract_invoices_first],
  charged: [
    'An invoice has charged these counters, so they cannot be changed. Cancel it first',
    'تمت المحاسبة على قراءات العدادات هذه في فاتورة، فلا يمكن تغييرها قبل إلغاء الفاتورة',
  ],
  charged_meanwhile: [
    'Something under this contract has been charged meanwhile. Please begin the invoice again from its contract',
    'تمت المحاسبة على جزء من هذا العقد في فاتورة أخرى. يرجى بدء الفاتورة من العقد مرة أخرى',
  ],
  stays_returned: [
    'This return has opened the counters of its contract again, so it stays. Please invoice the contract anew',
    'أعاد هذا المرتجع فتح قراءات عدادات العقد، فلا يمكن التراجع عنه. يرجى إصدار فاتورة جديدة من العقد',
  ],
  price_charged_since: [
    'Another invoice of this contract charges the same period, so this return stays',
    'توجد فاتورة أخرى لهذا العقد عن الفترة نفسها، لذلك يبقى هذا المرتجع',
  ],
  charged_since: [
    'A newer invoice of this contract has charged its counters from here on, so this one stays. Cancel or return that invoice first',
    'توجد فاتورة أحدث لهذا العقد محسوبة على قراءات العدادات التالية لهذه الفاتورة. يرجى إلغاء الفاتورة الأحدث أو إرجاعها أولًا',
  ],
  customer_of_contract: [
    'The invoice of a contract goes to the customer of that contract',
    'تصدر فاتورة العقد باسم عميل العقد فقط',
  ],
  under_contract: [
    'This device is already under contract {contract} at that time. Add a further one like it there',
    'هذا الجهاز مشمول بالفعل بالعقد رقم {contract} في تلك الفترة. أضف جهازًا آخر مثله في ذلك العقد',
  ],
  keeps_customer: [
    'This contract has service orders or invoices, so its customer stays',
    'لا يمكن تغيير عميل هذا العقد لأن عليه طلبات خدمة أو فواتير',
  ],
  contract_in_use: [
    'This contract has service orders or invoices, so it stays',
    'لا يمكن حذف هذا العقد لأن عليه طلبات خدمة أو فواتير',
  ],
  request_in_use: [
    'Parts have left the stock for this service order, or its counters have been charged, so it stays',
    'لا يمكن حذف طلب الخدمة هذا لأن قطع غيار صُرفت له أو لأن قراءات عداداته دخلت في فاتورة',
  ],
  has_notes: [
    'Parts have been ordered for this service order, so its customer stays',
    'طُلبت قطع غيار لطلب الخدمة هذا، فلا يمكن تغيير العميل',
  ],
  below_last: [
    'The last reading was {last}. If this one is right, mark it as a new counter',
    'القراءة السابقة {last}. إذا كانت هذه القراءة صحيحة فحددها كعداد جديد',
  ],
  above_next: ['The next reading was only {next}', 'القراءة التالية كانت {next} فقط'],
  not_covered: ['This device is not part of the contract', 'هذا الجهاز غير مدرج في العقد'],
  audited: [
    'This repair has been confirmed and stays as it is. Withdraw the confirmation first',
    'تم تأكيد هذا الإصلاح ولا يمكن تغييره قبل إلغاء التأكيد',
  ],
  expired: [
    'The contract does not cover this day, so its parts can only be confirmed as charged',
    'العقد لا يغطي هذا اليوم، لذا لا يمكن تأكيد قطع الغيار إلا بمقابل',
  ],
  outside_service: [
    'The repair must lie between the making of its service order and now',
    'يجب أن يقع تاريخ الإصلاح بين إنشاء طلب الخدمة والوقت الحالي',
  ],
  nothing_to_order: [
    'There are no confirmed parts that wait for a delivery note',
    'لا توجد قطع غيار مؤكدة في انتظار إذن صرف',
  ],
  parts_stay: [
    'Saved. A part that is on a delivery note stays until that note is deleted',
    'تم الحفظ. القطعة المدرجة في إذن صرف تبقى حتى يُحذف الإذن',
  ],
  nothing_to_receive: ['No delivery note of this repair is pending', 'لا يوجد إذن صرف معلق لهذا الإصلاح'],
  parts_ordered: ['Parts for service order #{number} are requested', 'مطلوب قطع غيار لطلب الخدمة #{number}'],
  parts_handed_out: [
    'The parts for service order #{number} have been handed out',
    'تم صرف قطع غيار طلب الخدمة #{number}',
  ],
  parts_denied: ['The parts for service order #{number} have been denied', 'تم رفض صرف قطع غيار طلب الخدمة #{number}'],
  parts_to_confirm: [
    'Parts for service order #{number} wait for your confirmation',
    'قطع غيار طلب الخدمة #{number} في انتظار تأكيدك',
  ],
  assigned: ['Service order #{number} has been assigned to you', 'تم تكليفك بطلب الخدمة #{number}'],
})

/**
 * The keys here are names of fields, and several differ from the key of their label in the
 * client's files: `repaired_at` takes `repair_date`, `sub_type` takes `inquiry_type`, and
 * `consumption_id` takes `consumption`. A new field therefore needs its label looked up there, not
 * derived from its name. `contractable_id` and `serviceable_id` share the one word for a customer,
 * which comes from the shared locale files and not from those of after-sale.
 */
export const fieldNames = defineTexts({
  contractable_id: [englishShared.customer, arabicShared.customer],
  serviceable_id: [englishShared.customer, arabicShared.customer],
  coverage_starts_at: [english.coverage_starts_at, arabic.coverage_starts_at],
  coverage_ends_at: [english.coverage_ends_at, arabic.coverage_ends_at],
  installation_location: [english.installation_location, arabic.installation_location],
  contract_type: [english.contract_type, arabic.contract_type],
  amount_type: [english.amount_type, arabic.amount_type],
  invoicing_period: [english.invoicing_period, arabic.invoicing_period],
  response_time: [english.response_time, arabic.response_time],
  visits_count: [english.visits_count, arabic.visits_count],
  device_unit_codes: [english.device_unit_codes, arabic.device_unit_codes],
  consumption_costs: [english.consumption_costs, arabic.consumption_costs],
  consumption_id: [english.consumption, arabic.consumption],
  service_device_id: [english.service_device, arabic.service_device],
  repaired_at: [english.repair_date, arabic.repair_date],
  labor_cost: [english.labor_cost, arabic.labor_cost],
  visit_date: [english.visit_date, arabic.visit_date],
  call_type: [english.call_type, arabic.call_type],
  sub_type: [english.inquiry_type, arabic.inquiry_type],
})

// The words that spreadsheets use.
export const contractWords = defineTexts({
  warranty: [english.warranty, arabic.warranty],
  paid_service: [english.paid_service, arabic.paid_service],
})
/**
 * The keys are bare values, while the client's files put `amount_type_` before them: `full` takes
 * its words from `amount_type_full`. A further type of amount needs its label in both locale files
 * first.
 */
export const amountWords = defineTexts({
  monthly: [english.amount_type_monthly, arabic.amount_type_monthly],
  full: [english.amount_type_full, arabic.amount_type_full],
})
/**
 * Kept apart from the words for amounts because both have a `monthly` with a label of its own.
 * Merged into one table, the later of the two would replace the earlier.
 */
export const periodWords = defineTexts({
  monthly: [english.invoicing_period_monthly, arabic.invoicing_period_monthly],
  quarter: [english.invoicing_period_quarter, arabic.invoicing_period_quarter],
})
