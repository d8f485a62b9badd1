import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  not_your_turn: ['Another member has to approve before you', 'يجب أن يوافق عضو آخر قبلك'],
})
