/*
 * Holds what the stock module says when it refuses a note, each message as a pair with English
 * first and Arabic second. Names in braces are slots to be filled by name, since the languages may
 * order them differently, as in `more_than_open`. The keys `short`, `serial_absent` and
 * `serial_present` are also the kinds of `StockFault` in valuation.ts, so renaming one means
 * renaming both.
 */
import { defineTexts } from '../../core/texts'

/**
 * A `StockFault` carries only `available` or `serial`; the item, warehouse, day and wanted
 * quantity have to come from whoever knows the note. Its `available` is in thousandths: with 3
 * pieces on the shelf and 5 wanted, `pickAny` throws 3000. `serial_present` names no warehouse
 * because `receive` searches the shelves of all warehouses, while `serial_absent` concerns a
 * single shelf.
 */
export const texts = defineTexts({
  short: [
    'There is not enough of "{item}" in {warehouse} on {day}: {available} in stock, {wanted} needed',
    'لا تكفي كمية "{item}" في {warehouse} بتاريخ {day}: المتوفر {available} والمطلوب {wanted}',
  ],
  serial_absent: [
    'The serial number {serial} of "{item}" is not in {warehouse} on {day}',
    'الرقم التسلسلي {serial} للصنف "{item}" غير موجود في {warehouse} بتاريخ {day}',
  ],
  serial_present: [
    'The serial number {serial} of "{item}" is already in stock on {day}',
    'الرقم التسلسلي {serial} للصنف "{item}" موجود في المخزون بالفعل بتاريخ {day}',
  ],
  held: [
    'Pending notes would hold {held} of "{item}" in {warehouse}, but only {stock} would be in stock',
    'الأذون المعلقة ستحجز {held} من "{item}" في {warehouse} بينما لن يتوفر في المخزون سوى {stock}',
  ],
  more_than_open: [
    'Only {open} of "{item}" are still open on the referenced document',
    'المتبقي من "{item}" في المستند المرجعي {open} فقط',
  ],
  none_open: [
    'Nothing of "{item}" is still open on the referenced document',
    'لم يتبقَّ شيء من "{item}" في المستند المرجعي',
  ],
  more_than_moved: [
    'More of "{item}" would come back than the related note has moved',
    'الكمية المرتجعة من "{item}" ستتجاوز كمية الإذن المرتبط',
  ],
  more_than_left: [
    'More of "{item}" would come back than the customer has received',
    'الكمية المرتجعة من "{item}" ستتجاوز ما استلمه العميل',
  ],
  serials_count: [
    'Give each unit a serial number of its own, or none at all',
    'أدخل رقمًا تسلسليًا مختلفًا لكل وحدة أو اتركها كلها فارغة',
  ],
  service: ['A service is not kept in stock', 'الخدمات لا تُخزَّن'],
  no_lines: ['Add at least one item', 'أضف صنفًا واحدًا على الأقل'],
  inactive: ['The warehouse {warehouse} is not active', 'المخزن {warehouse} غير نشط'],
  not_primary: ['Only a primary warehouse deals with suppliers', 'التعامل مع الموردين من المخازن الرئيسية فقط'],
  same_warehouse: ['Choose another warehouse to transfer to', 'اختر مخزنًا آخر للتحويل إليه'],
  unfit_reference: ['This note cannot be made from that document', 'لا يمكن إنشاء هذا الإذن من ذلك المستند'],
  unfit_related: [
    'The related note must be a completed earlier one of the same party',
    'يجب أن يكون الإذن المرتبط إذنًا سابقًا مكتملًا للجهة نفسها',
  ],
  has_returns: [
    'Goods of this note have come back by note {note}; delete that one first',
    'عادت أصناف من هذا الإذن بالإذن {note}؛ احذف ذلك الإذن أولًا',
  ],
  other_party: ['The referenced document belongs to somebody else', 'المستند المرجعي يخص جهة أخرى'],
  canceled: ['A canceled note cannot be changed', 'لا يمكن تعديل إذن ملغى'],
})
