import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  no_rate: [
    'There is no exchange rate for {currency} yet. Please enter one first',
    'لا يوجد سعر صرف للعملة {currency} بعد. يرجى إدخاله أولًا',
  ],
  partner_failed: [
    'The external service did not respond. Please try again later',
    'لم تستجب الخدمة الخارجية. يرجى المحاولة لاحقًا',
  ],
})
