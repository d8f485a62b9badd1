import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  partner_failed: [
    'The external service did not respond. Please try again later',
    'لم تستجب الخدمة الخارجية. يرجى المحاولة لاحقًا',
  ],
})
