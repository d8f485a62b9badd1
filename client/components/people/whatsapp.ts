import { plainPhoneNumber } from '@contract/values'
import { settings } from '@/core/build'
import { checkPhoneNumber, readPhoneNumber } from './phone-number'

/** In international form, without which nobody is found: older records hold numbers as they were typed. */
const calledNumber = (phone: unknown) => {
  const { value, country } = readPhoneNumber(phone && typeof phone === 'object' ? { ...phone } : phone)
  return plainPhoneNumber(checkPhoneNumber(value, country).value) ?? ''
}

/** The page on which a chat with this number begins, with a text ready to be sent. */
export const whatsappShareAddress = (phone: unknown, text: string) =>
  `${settings.whatsappShareUrl}/${calledNumber(phone).replace(/\D/g, '')}?text=${encodeURIComponent(text)}`

/** The page on which a chat with this number begins. */
export const whatsappChatAddress = (phone: unknown) => {
  const address = new URL(settings.whatsappChatUrl)
  address.searchParams.set('phone', calledNumber(phone))
  return address.href
}
