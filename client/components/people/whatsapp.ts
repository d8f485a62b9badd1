import { plainPhoneNumber } from '@contract/values'
import { settings } from '@/core/build'
import { checkPhoneNumber, readPhoneNumber } from './phone-number'

/**
 * The number in international form, which the service needs. Some stored numbers are in the form in which they were
 * typed.
 */
const calledNumber = (phone: unknown) => {
  const { value, country } = readPhoneNumber(phone && typeof phone === 'object' ? { ...phone } : phone)
  return plainPhoneNumber(checkPhoneNumber(value, country).value) ?? ''
}

/** The address that opens a chat with this number and a prepared text. */
export const whatsappShareAddress = (phone: unknown, text: string) =>
  `${settings.whatsappShareUrl}/${calledNumber(phone).replace(/\D/g, '')}?text=${encodeURIComponent(text)}`

/** The address that opens a chat with this number. */
export const whatsappChatAddress = (phone: unknown) => {
  const address = new URL(settings.whatsappChatUrl)
  address.searchParams.set('phone', calledNumber(phone))
  return address.href
}
