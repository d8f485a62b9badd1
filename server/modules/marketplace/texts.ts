/*
 * Holds the messages of the shop and the names of its fields, each as a pair with English first
 * and Arabic second. Several names are read from the client's locale files, so that a message
 * calls a field by the same name as the client does.
 */
import arabic from '../../../client/locales/ar/ecom.json'
import english from '../../../client/locales/en/ecom.json'
import { defineTexts } from '../../core/texts'

/**
 * The words in braces are filled in when a message is used. Both languages of a message must have
 * the same ones, and renaming one means changing the code that fills it.
 */
export const texts = defineTexts({
  too_large: ['{field} cannot be above {most}', 'لا يمكن أن تزيد قيمة حقل {field} على {most}'],
  short_code: ['The code needs at least 3 characters', 'يجب ألا يقل الكود عن 3 أحرف'],

  no_quantity: ['The quantity of {product} must be above 0', 'يجب أن تزيد كمية المنتج {product} على 0'],
  not_sold: ['{product} is not for sale', 'المنتج {product} غير معروض للبيع'],
  none_free: ['{product} is out of stock', 'نفد مخزون المنتج {product}'],
  too_few_free: ['Only {free} of {product} are in stock', 'المتاح في المخزون من {product}: {free}'],

  no_coupon: ['There is no coupon {code}', 'لا يوجد كوبون {code}'],
  coupon_not_begun: ['The coupon {code} is not valid yet', 'لم يبدأ سريان الكوبون {code} بعد'],
  coupon_over: ['The coupon {code} has expired', 'انتهت صلاحية الكوبون {code}'],
  coupon_minimum: [
    'The coupon {code} is valid for orders from {amount}',
    'الكوبون {code} صالح للطلبات بدءًا من {amount}',
  ],
  coupon_unfit: [
    'The coupon {code} is not valid for any of these products',
    'الكوبون {code} لا يشمل أيًا من هذه المنتجات',
  ],
  coupon_used_up: ['The coupon {code} has been used up', 'استُنفدت مرات استخدام الكوبون {code}'],
  coupon_used: ['You have already used the coupon {code}', 'سبق لك استخدام الكوبون {code}'],

  product_restored: [english.product_restored, 'تمت استعادة المنتج'],
})

/**
 * Accepts only names that occur in both locale files, so removing one from either file stops the
 * compilation here. `as const` keeps the result a pair instead of a list of any length.
 */
const named = <Name extends keyof typeof english & keyof typeof arabic>(name: Name) =>
  [english[name], arabic[name]] as const

/**
 * The keys are the fields as requests send them, and they may differ from the locale's keys:
 * `sale_price` is called `sale_offer` there, and `product_id` is `product`.
 */
export const fieldNames = defineTexts({
  slug: named('slug'),
  sku: named('sku'),
  sale_price: named('sale_offer'),
  sale_ends_at: named('sale_offer_ends_at'),
  weight_type: ['Weight Unit', 'وحدة الوزن'],
  resource_id: ['Item', 'الصنف'],
  brand_id: ['Brand', 'العلامة التجارية'],
  discount_type: named('discount_type'),
  discount_value: ['Discount', 'الخصم'],
  discount_max: ['Maximum Discount', 'الحد الأقصى للخصم'],
  minimum_sales: named('minimum_sales'),
  use_per_all: named('use_per_all'),
  use_per_customer: named('use_per_customer'),
  coupon_code: ['Coupon', 'الكوبون'],
  included_categories: named('included_categories'),
  included_products: named('included_products'),
  excluded_categories: named('excluded_categories'),
  excluded_products: named('excluded_products'),
  qty: ['Quantity', 'الكمية'],
  product_id: named('product'),
})
