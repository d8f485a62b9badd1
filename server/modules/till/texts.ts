/*
 * Holds the messages and field names that the server sends about sales, each as a pair of English
 * and Arabic. Some pairs come from the client's locale files, so that both sides use the same
 * words; the rest are written here. Callers choose a text by its key and fill the placeholders in
 * braces, as the start of a session does with `device_busy`.
 */
import arabic from '../../../client/locales/ar/pos.json'
import english from '../../../client/locales/en/pos.json'
import { defineTexts } from '../../core/texts'

/**
 * Both languages of a text must carry the same placeholders, spelled the same: `{member}` and
 * `{since}` in `device_busy`, `{total}` in `total_changed`. They are filled by name, so a renamed
 * one needs its callers changed too.
 */
export const texts = defineTexts({
  device_busy: [
    '{member} has been selling on this device since {since}. Please select another one, or let {member} end that session. The owner can end it by switching the device off',
    'يبيع {member} على هذا الجهاز منذ {since}. يرجى اختيار جهاز آخر، أو أن ينهي {member} جلسته. ويمكن للمالك إنهاؤها بإيقاف الجهاز',
  ],
  start_session_first: [english.start_session_first, arabic.start_session_first],
  device_off: [
    'This device is switched off. Please select another one',
    'هذا الجهاز متوقف عن العمل، يرجى اختيار جهاز آخر',
  ],
  session_started: ['The sales session has started', 'بدأت جلسة المبيعات'],
  session_ended: ['The sales session has ended', 'انتهت جلسة المبيعات'],
  other_branch: ['This warehouse belongs to another branch', 'هذا المخزن تابع لفرع آخر'],
  total_below_zero: ['The total is below zero. Please check the cart', 'الإجمالي أقل من صفر، يرجى مراجعة العربة'],
  sold_below_zero: [
    'Nothing is sold below zero. To take goods back, cancel the order in which they were sold',
    'لا يمكن البيع بأقل من صفر. لاسترجاع الأصناف يرجى إلغاء الطلب الذي بيعت فيه',
  ],
  paid_too_little: ['The paid amount is less than the total of {total}', 'المبلغ المدفوع أقل من الإجمالي وهو {total}'],
  total_changed: [
    'The prices or rates have changed: the total is {total} by now. Please check the amounts and confirm again',
    'تغيرت الأسعار أو النسب، وأصبح الإجمالي {total}. يرجى مراجعة المبالغ والتأكيد مرة أخرى',
  ],
  sold_already: [
    'This cart has already been sold as order #{order}, before your last changes. Please empty the cart. If something was added, sell it in a new one; if the order is wrong, cancel it first',
    'تم بيع هذه العربة من قبل في الطلب #{order} قبل تعديلاتك الأخيرة. يرجى تفريغ العربة. إذا أضفت أصنافًا فيمكن بيعها في عربة جديدة، وإذا كان الطلب غير صحيح فيرجى إلغاؤه أولًا',
  ],
  no_driver: ['This member does not deliver orders', 'هذا العضو لا يوصل الطلبات'],
  moved_on: [
    'This order is by now "{status}". It cannot go on from here',
    'أصبحت حالة هذا الطلب "{status}" ولا يمكن تغييرها من هنا',
  ],
})

/** The name of a status on the screens. */
export const statusNames = (status: string) => {
  // For `handed` the key is `order_status_handed`. The cast hides unknown statuses from the
  // compiler: one missing from the locale files gives undefined in both languages.
  const key = `order_status_${status}` as keyof typeof english
  return { en: english[key], ar: arabic[key] }
}

/**
 * The keys are names of request fields, such as `delivery_member_id`, whose label has another key
 * in the locale files.
 */
export const fieldNames = defineTexts({
  products: ['Products', 'المنتجات'],
  paid_amount: ['Paid Amount', 'المبلغ المدفوع'],
  delivery_cost: [english.delivery_cost, arabic.delivery_cost],
  delivery_type: [english.delivery_type, arabic.delivery_type],
  delivery_member_id: [english.delivery_member, arabic.delivery_member],
  device_id: [english.device, arabic.device],
})
