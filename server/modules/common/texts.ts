/*
 * Holds the messages that this module shows to users, in two languages, for code such as the
 * statement routes to refer to by key.
 */
import { defineTexts } from '../../core/texts'

/**
 * Each pair is English first, then Arabic. Both texts of a pair carry the same placeholder in
 * braces, so a renamed one must change in both.
 */
export const texts = defineTexts({
  no_rate: [
    'There is no exchange rate for {currency} yet. Please enter one first',
    'لا يوجد سعر صرف للعملة {currency} بعد. يرجى إدخاله أولًا',
  ],
  default_branch: [
    'One branch is always the default. To change it, make another branch the default',
    'يوجد دائمًا فرع افتراضي واحد. لتغييره، اجعل فرعًا آخر هو الافتراضي',
  ],
  last_branch: ['The last active branch cannot be deactivated', 'لا يمكن إلغاء تفعيل آخر فرع نشط'],
  rate_too_far: [
    'The exchange rate of that day is {rate}. Only those who may change exchange rates can enter one that differs by more than 10%',
    'سعر صرف ذلك اليوم هو {rate}. لا يمكن إدخال سعر يختلف عنه بأكثر من 10% إلا لمن لديه صلاحية تعديل أسعار الصرف',
  ],
  filter_held: [
    'This filter limits what these members can see: {names}. Before you delete it, remove it from their member forms',
    'تحد هذه التصفية مما يراه هؤلاء الأعضاء: {names}. قبل حذفها، أزلها من نموذج كل عضو منهم',
  ],
  partner_failed: [
    'The external service did not respond. Please try again later',
    'لم تستجب الخدمة الخارجية. يرجى المحاولة لاحقًا',
  ],
})
