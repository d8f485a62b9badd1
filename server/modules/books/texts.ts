/*
 * Holds the wording that the books show to users, as pairs of English and Arabic. Other code names
 * a text by its key, either to refuse a request, as `checkTreasury` does, or to have `say` pick
 * the language.
 */
import { defineTexts } from '../../core/texts'

/**
 * English stands first in each pair. A placeholder such as {currency} has to be spelled alike in
 * both languages. `main_treasury` is no refusal: `standardTreasury` stores it as the name of a new
 * treasury, for example "Main Treasury (EUR)", so a later change of wording does not rename
 * treasuries that exist.
 */
export const texts = defineTexts({
  has_bookings: [
    'This record has entries in the books and cannot be deleted',
    'لهذا السجل قيود في الدفاتر ولا يمكن حذفه',
  ],
  main_account: ['Entries can be made on branch accounts only', 'لا يمكن تسجيل القيود إلا على الحسابات الفرعية'],
  unbalanced: ['Debit and credit must be equal', 'يجب أن يتساوى المدين والدائن'],
  no_rate: [
    'There is no exchange rate for this currency. Please add one first',
    'لا يوجد سعر صرف لهذه العملة. يرجى إضافته أولًا',
  ],
  rate_in_use: [
    'This is the last exchange rate for {currency}, in which there are accounts or entries',
    'هذا آخر سعر صرف للعملة {currency}، ولها حسابات أو قيود',
  ],
  currency_fixed: ['The currency cannot be changed once money has moved', 'لا يمكن تغيير العملة بعد تسجيل حركات مالية'],
  currency_awaited: [
    'The currency cannot be changed while orders are waiting. Complete or cancel them first',
    'لا يمكن تغيير العملة ما دامت هناك طلبات قيد الانتظار. يرجى إكمالها أو إلغاؤها أولًا',
  ],
  former_currency: [
    'This order is in a former currency of the company. Please place it anew',
    'هذا الطلب بعملة سابقة للشركة. يرجى إنشاؤه من جديد',
  ],
  wallet_currency: [
    'A treasury or bank account in a foreign currency takes only that currency',
    'الخزينة أو الحساب البنكي بعملة أجنبية لا يقبل إلا هذه العملة',
  ],
  main_treasury: ['Main Treasury', 'الخزينة الرئيسية'],
  wallet_inactive: ['This treasury is not active', 'هذه الخزينة غير نشطة'],
  wallet_of_others: ['Only its members can use this treasury', 'لا يمكن استخدام هذه الخزينة إلا لأعضائها'],
  shares_exceed: [
    'The shares of the cost centers are more than the whole amount',
    'حصص مراكز التكلفة أكبر من إجمالي المبلغ',
  ],
})
