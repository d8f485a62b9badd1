import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  not_your_turn: ['Another member has to approve before you', 'يجب أن يوافق عضو آخر قبلك'],
  already_approved: ['You have already approved this', 'لقد وافقت على هذا بالفعل'],
  one_approver: [
    'Turn on multiple approvers to name more than one',
    'يرجى تفعيل تعدد الموافقات لاختيار أكثر من مسؤول واحد',
  ],
})
