import { plainPhoneNumber } from '@contract/values'
import { settings } from '@/core/build'

/** The page on which a chat with this number begins. */
export const whatsappChatAddress = (phone: unknown) => {
  const address = new URL(settings.whatsappChatUrl)
  address.searchParams.set('phone', plainPhoneNumber(phone) ?? '')
  return address.href
}
