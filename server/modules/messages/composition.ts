import type { Context } from '../../core/context'
import { isAddress } from '../../core/mail/text'
import { asText } from '../../core/query'
import { invalid, type FieldErrors } from '../../core/refusal'
import { filled } from '../../core/texts'
import { texts } from './texts'

/** The subject and text of a message. For mails the field is called `message`, for SMS `content`. */
export const readComposition = ({ body }: Context, field: 'message' | 'content', longest: number) => {
  const [subject, text] = [asText(body.subject).replace(/\s+/g, ' '), asText(body[field])]
  const errors: FieldErrors = {}
  if (!subject || subject.length > 255) errors.subject = subject ? 'too_long' : 'required'
  if (!text || text.length > longest) errors[field] = text ? 'too_long' : 'required'
  if (Object.keys(errors).length) throw invalid(errors)
  return { subject, text }
}

/** The error for the first of these that is not a mail address. */
export const faultOfAddresses = (addresses: string[]) => {
  const address = addresses.find(one => !isAddress(one))
  return address !== undefined && filled(texts.not_an_address, { address: address.slice(0, 80) })
}
