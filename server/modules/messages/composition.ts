import type { Context } from '../../core/context'
import { asText } from '../../core/query'
import { invalid, type FieldErrors } from '../../core/refusal'

/** The subject and the text of a message, which a mail calls `message` and an SMS `content`. */
export const readComposition = ({ body }: Context, field: 'message' | 'content', longest: number) => {
  const [subject, text] = [asText(body.subject).replace(/\s+/g, ' '), asText(body[field])]
  const errors: FieldErrors = {}
  if (!subject || subject.length > 255) errors.subject = subject ? 'too_long' : 'required'
  if (!text || text.length > longest) errors[field] = text ? 'too_long' : 'required'
  if (Object.keys(errors).length) throw invalid(errors)
  return { subject, text }
}
