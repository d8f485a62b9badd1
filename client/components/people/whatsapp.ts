import { plainPhoneNumber } from '@contract/values'
import { settings } from '@/core/build'

/** The page on which a chat with this number begins, with a text ready to be sent. */
export const whatsappShareAddress = (phone: unknown, text: string) =>
  `${settings.whatsappShareUrl}/${plainPhoneNumber(phone)?.replace(/\D/g, '') ?? ''}?text=${encodeURIComponent(text)}`

/** The page on which a chat with this number begins. */
export const whatsappChatAddress = (phone: unknown) => {
  const address = new URL(settings.whatsappChatUrl)
  address.searchParams.set('phone', plainPhoneNumber(phone) ?? '')
  return address.href
}
