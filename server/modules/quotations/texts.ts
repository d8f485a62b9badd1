/*
 * Holds the module's messages and the names of its fields in two languages. Each entry is a pair
 * with English first and Arabic second, so the order matters. A text with `{id}` needs that
 * placeholder in both languages.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  at_least_one: ['This cannot be less than 1', 'لا يمكن أن تقل القيمة عن 1'],
  nothing_to_tax: ['The line has no amount that could bear this tax', 'ليس للبند قيمة تتحمل هذه الضريبة'],
  waits_for_approval: ['Quotation #{id} is waiting for your approval', 'عرض السعر رقم {id} في انتظار موافقتك'],
  is_approved: ['Quotation #{id} has been approved', 'تمت الموافقة على عرض السعر رقم {id}'],
})

export const fieldNames = defineTexts({
  client_name: ['Client Name', 'اسم العميل'],
  client_email: ['Client Email', 'البريد الإلكتروني للعميل'],
  signature_image: ['Signature', 'التوقيع'],
  participants_ids: ['Participants', 'المشاركون'],
  stage: ['Stage', 'المرحلة'],
})
