/*
 * Holds the production messages and field names as pairs, English first and Arabic second. Where
 * the screens already have a wording, it is taken from the client's locale files, so that both
 * sides say the same; the other texts are written out here. The keys are what the rest of the code
 * refers to, so a wording can change without touching its users, but a key cannot.
 */
import arabic from '../../../client/locales/ar/prod.json'
import arabicShared from '../../../client/locales/ar/shared.json'
import english from '../../../client/locales/en/prod.json'
import englishShared from '../../../client/locales/en/shared.json'
import { defineTexts } from '../../core/texts'

/**
 * Names in braces are places for values and must be the same in both languages. With a leg as
 * {item} and 8 as {missing}, `short` reads "Steel Desk Leg: 8 more needed". The locale texts used
 * for `missing_bom` have no such place of their own, so it is added after a colon.
 */
export const texts = defineTexts({
  missing_bom: [`${english.missing_goods_bom}: {item}`, `${arabic.missing_goods_bom}: {item}`],
  missing_materials: [english.bom_mats_missing, arabic.bom_mats_missing],
  short: ['{item}: {missing} more needed', '{item}: ينقص {missing}'],
  locked: [english.update_locked_bom_perm_err, arabic.update_locked_bom_perm_err],
  service: ['A service cannot be produced or used as a material', 'لا يمكن إنتاج خدمة أو استخدامها كمادة خام'],
  own_material: ['A good cannot be made of itself', 'لا يمكن أن يكون المنتج مادة خام لنفسه'],
  good_stands: [
    'The assembled good of a saved bill cannot be changed',
    'لا يمكن تغيير المنتج النهائي بعد حفظ فاتورة المواد الخام',
  ],
  has_run: ['This can no longer be changed once the order has been run', 'لا يمكن تغيير هذه القيمة بعد تشغيل الأمر'],
  not_pending: [
    'Only a final order that is pending can be run. Somebody may have run it already',
    'يمكن تشغيل الأوامر النهائية المعلقة فقط، وربما تم تشغيل هذا الأمر بالفعل',
  ],
  not_running: [
    'Only a running order can be finished. Somebody may have finished it already',
    'يمكن إنهاء الأوامر قيد التشغيل فقط، وربما تم إنهاء هذا الأمر بالفعل',
  ],
  no_goods: ['Please add the goods to be produced', 'يرجى إضافة المنتجات المطلوب إنتاجها'],
  not_completed: [
    'The quality review can only be started once, after the order is finished',
    'يمكن بدء مراجعة الجودة مرة واحدة فقط بعد إنهاء الأمر',
  ],
  not_in_quality: ['There is no open quality review of this order', 'لا توجد مراجعة جودة مفتوحة لهذا الأمر'],
  already_completed: ['This receipt is already completed', 'تم إكمال هذا الإذن بالفعل'],
  reviewed: [
    'The quality review of the order has begun, so its receipt can no longer be deleted',
    'بدأت مراجعة جودة الأمر، لذلك لا يمكن حذف إذن الاستلام',
  ],
  approved: [
    'The quality of this order has been approved, so it stays',
    'تمت الموافقة على جودة هذا الأمر، لذلك لا يمكن حذفه',
  ],
  received: [
    'This order has a completed F.G receipt, and you do not have permission to delete F.G receipts',
    'لهذا الأمر سند إنتاجي مكتمل، وليست لديك صلاحية حذف السندات الإنتاجية',
  ],
  taken: ['There is already a production order for this request', 'يوجد بالفعل أمر إنتاج لهذا الطلب'],
})

/**
 * The keys are the column names of bills, orders and requests, such as good_id and
 * complete_percent, and have to follow them if a column is renamed.
 */
export const fieldNames = defineTexts({
  good_id: [english.assembled_goods, arabic.assembled_goods],
  line_id: [english.line, arabic.line],
  overhead_id: [english.overhead, arabic.overhead],
  complete_percent: [englishShared.completion, arabicShared.completion],
  reference_id: ['Reference', 'المرجع'],
})
