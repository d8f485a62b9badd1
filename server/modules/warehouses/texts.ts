/*
 * Holds the wording about warehouses that members read in refusals, notices and the names of
 * notes. An entry is a pair, English first and Arabic second, and code refers to it by its key.
 */
import type { WsmTransactionType } from '@contract/stock-transactions'
import { defineTexts, type Words } from '../../core/texts'

/**
 * The names in braces are filled from values passed under the same names: `makeNote` sends `from`
 * and `to` with `transferred`. Renaming one means changing both languages and the callers.
 */
export const texts = defineTexts({
  not_a_member: ['Only its members can work in this warehouse', 'العمل في هذا المخزن مقصور على أعضائه'],
  may_not_request: [
    'You are not allowed to request items from this warehouse',
    'ليست لديك صلاحية طلب أصناف من هذا المخزن',
  ],
  automatic: [
    'This note was made by its document, and changes only with it',
    'أُنشئ هذا الإذن من مستنده ولا يتغير إلا بتغييره',
  ],
  taken_today: [
    'The same goods were taken into this warehouse today already, by note {number}. Do you want to take them in once more?',
    'سبق اليوم إدخال الأصناف نفسها إلى هذا المخزن بالإذن رقم {number}. هل تريد إدخالها مرة أخرى؟',
  ],
  billed: [
    'An invoice bills the goods of this note, so it cannot be changed',
    'توجد فاتورة بأصناف هذا الإذن فلا يمكن تغييره',
  ],
  several_lines: ['The note has this item on several lines', 'هذا الصنف موجود في أكثر من سطر في الإذن'],
  request_completed: ['This request has been completed', 'اكتمل هذا الطلب بالفعل'],
  requested: ['{to} requests items from {from}', 'يطلب {to} أصنافًا من {from}'],
  transferred: ['{from} has transferred items to {to}', 'حوّل {from} أصنافًا إلى {to}'],
})

/**
 * The `Record` type makes a new transaction type fail to compile until it has a name here.
 */
export const noteNames: Record<WsmTransactionType, Words> = {
  opening_stock: ['Opening Stock', 'رصيد أول المدة'],
  transfer_note: ['Transfer Note', 'إذن تحويل مخزني'],
  delivery_note: ['Delivery Note', 'إذن صرف مخزني'],
  refund_note: ['Customer Return Note', 'إذن مرتجع عميل'],
  receiving_note: ['Receiving Note', 'إذن استلام مخزني'],
  return_note: ['Supplier Return Note', 'إذن مرتجع مورد'],
}
