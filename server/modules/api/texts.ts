/*
 * Holds the message shown when the limit of API clients is reached.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  most_api_clients: ['There can be at most 10 API clients', 'لا يمكن إنشاء أكثر من 10 حسابات API'],
})
