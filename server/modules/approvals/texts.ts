import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  not_your_turn: ['Another member has to approve before you', 'يجب أن يوافق عضو آخر قبلك'],
  one_approver: [
    'Turn on multiple approvers to name more than one',
    'يرجى تفعيل تعدد الموافقات لاختيار أكثر من مسؤول واحد',
  ],
})
