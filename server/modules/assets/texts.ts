/*
 * Holds the messages for refused assets and entries, in English and then Arabic. Some refuse the
 * whole request, such as `disposed`, while others, such as `same_account`, are shown at one field.
 */
import { defineTexts } from '../../core/texts'

/**
 * An entry that breaks several rules gets one message: faultOf tests the purchase date first, then
 * disposal, then salvage value.
 */
export const texts = defineTexts({
  before_purchase: [
    'An entry cannot be dated before the purchase of its asset',
    'لا يمكن أن يسبق تاريخ الحركة تاريخ شراء الأصل',
  ],
  after_disposal: [
    'Nothing can follow the sale or write-off of an asset',
    'لا يمكن تسجيل حركات بعد بيع الأصل أو تكهينه',
  ],
  disposed: [
    'This asset was sold or written off. Please delete its sale or write-off first',
    'تم بيع هذا الأصل أو تكهينه. يرجى حذف حركة البيع أو التكهين أولًا',
  ],
  below_salvage: [
    'Depreciation cannot bring an asset below its salvage value',
    'لا يمكن أن يخفض الإهلاك قيمة الأصل عن قيمة الخردة',
  ],
  salvage_exceeds: [
    'The salvage value cannot be more than the purchase value',
    'لا يمكن أن تزيد قيمة الخردة على قيمة الشراء',
  ],
  same_account: [
    'The money cannot move through the account of the asset',
    'لا يمكن أن يكون حساب النقدية هو حساب الأصل نفسه',
  ],
})
