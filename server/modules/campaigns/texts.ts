/*
 * Holds the messages and field labels of campaigns in English and Arabic.
 */
import { defineTexts } from '../../core/texts'

/**
 * `started_already` answers both a late change and a second sending.
 */
export const texts = defineTexts({
  started: ['The campaign is on its way', 'الحملة قيد الإرسال'],
  started_already: [
    'This campaign has gone out and can no longer be changed or sent',
    'تم إطلاق هذه الحملة ولم يعد ممكنًا تعديلها أو إرسالها',
  ],
})

export const fieldNames = defineTexts({
  recipients: ['Recipients', 'المستلمون'],
  target_type: ['Campaign target type', 'نوع الحملة المستهدفة'],
})
