/*
 * Holds the wordings that the team module answers with, each as a pair of English and Arabic.
 * teams.ts throws not_to_lead and not_to_follow with status 403, while whatsapp.ts refuses with
 * whatsapp_not_connected and confirms with message_stored.
 */
import { defineTexts } from '../../core/texts'

/**
 * English comes first in each pair. Placeholders such as {member} and {colleague} in work_given
 * have the same names in both wordings, so renaming one means changing both.
 */
export const texts = defineTexts({
  is_above: [
    'This member has apps or permissions that you do not have yourself, so you can neither change his login or rights nor hand over his work',
    'لدى هذا العضو تطبيقات أو صلاحيات ليست لديك، لذا لا يمكنك تغيير حسابه أو صلاحياته أو تسليم عمله',
  ],
  time_not_offered: ['No appointments are offered at this time', 'لا تتوفر مواعيد في هذا الوقت'],
  time_taken: ['This time is already taken', 'هذا الموعد محجوز بالفعل'],
  not_to_follow: [
    'You cannot change who stands above you. Please ask the owner or an administrator',
    'لا يمكنك تغيير من يرأسك. يرجى طلب ذلك من المالك أو من مدير النظام',
  ],
  not_to_lead: [
    'You cannot put people under your own lead. Please ask the owner or an administrator',
    'لا يمكنك وضع أعضاء آخرين تحت قيادتك. يرجى طلب ذلك من المالك أو من مدير النظام',
  ],
  work_given: [
    '{member} has given you the customers and the open work of {colleague}',
    'أسند إليك {member} عملاء {colleague} وأعماله المفتوحة',
  ],
  whatsapp_not_connected: ['Your WhatsApp channel is not connected', 'قناة واتساب الخاصة بك غير متصلة'],
  message_stored: ['The message is in the outbox', 'الرسالة في صندوق الصادر'],
})
