/*
 * Checks and carries out what an automation event does: send a mail, an SMS or a WhatsApp message.
 * `faults` judges the details by their form, and `run` later fills in the variables of the
 * happening and puts the message into the outbox. `run` relies on details that have passed
 * `faults`, and refuses what shows only at that moment, such as a customer without a number.
 * Callers pick the action by its kind from `actions`.
 */
import {
  eventTriggerTypes,
  mostAddresses,
  type ActionKind,
  type MailDetails,
  type SmsDetails,
  type SourceKey,
  type WhatsappDetails,
} from '@contract/automation'
import type { Context } from '../../core/context'
import { textAsHtml } from '../../core/mail/text'
import { sendAll } from '../../core/outbox'
import { asList, asObject, asText } from '../../core/query'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { dialledNumber } from '../customers'
import { faultOfAddresses, longestSms, sendSms } from '../messages'
import { requireConnected } from '../team/whatsapp'
import type { Happening } from './sources'
import type { EventRow } from './tables'
import { texts } from './texts'

/** The error of each wrong field. */
type Faults = Record<string, FieldErrors[string] | false>

/**
 * `faults` also lists the fields that are right, with false as their value, so its caller must
 * filter these out.
 */
interface Action<Details> {
  faults(details: Record<string, unknown>, source: SourceKey): Faults
  /** Returns the ids of its messages in the outbox. */
  run(context: Context, details: Details, happening: Happening, event: EventRow): Promise<{ ids: number[] }>
}

/**
 * With a limit of 255, a text of 255 characters gives false, one of 256 gives "too_long" and an
 * empty one "required".
 */
const textFault = (given: unknown, longest = 65_535) =>
  asText(given) ? asText(given).length > longest && 'too_long' : 'required'

const addressesIn = (given: unknown) => asList(given).map(asText).filter(Boolean)

/**
 * Blank entries are dropped before counting. An empty list passes, which is why `to` has its own
 * check for "required".
 */
const addressFault = (given: unknown, most = mostAddresses) => {
  const addresses = addressesIn(given)
  return addresses.length > most ? 'too_long' : faultOfAddresses(addresses)
}

const numberFault = (given: unknown) =>
  asText(given) ? !/^\+?[\d\s()-]{4,25}$/.test(asText(given)) && 'wrong' : 'required'

/** Replaces all variables in one pass, so that a variable's name inside a value is not replaced again. */
const fill = (text: unknown, { variables = {} }: Happening) =>
  asText(text).replace(/\{\{\w+\}\}/g, key => variables[key] ?? key)

const mail: Action<MailDetails> = {
  faults: ({ to, cc, bcc, from, reply_to, subject, body }) => ({
    to: addressesIn(to).length ? addressFault(to) : 'required',
    cc: addressFault(cc),
    bcc: addressFault(bcc),
    from: addressFault(from, 1),
    reply_to: addressFault(reply_to, 1),
    subject: textFault(subject, 255),
    body: textFault(body),
  }),
  run(context, details, happening) {
    // A list without addresses becomes undefined instead of an empty string. For `to` this cannot
    // happen after `faults`.
    const [to, cc, bcc, from, reply_to] = [details.to, details.cc, details.bcc, details.from, details.reply_to].map(
      given => addressesIn(given).join(', ') || undefined,
    )
    const envelope = { cc, bcc, from, reply_to, from_name: asText(details.from_name) || undefined }
    // Spaces are collapsed after filling, so that a line break inside a value cannot split the
    // subject either. The body turns into HTML after filling too, which escapes the values along
    // with the text.
    const [subject, text] = [fill(details.subject, happening).replace(/\s+/g, ' '), fill(details.body, happening)]
    return sendAll(context, 'mail', [{ to: to!, subject, body: textAsHtml(text), envelope }])
  },
}

const sms: Action<SmsDetails> = {
  // The number may be the key of a recipient that this source offers. Under any other source, the
  // same key is judged as a number and fails because of its "@@".
  faults: ({ phone_number, subject, content }, source) => ({
    phone_number:
      !eventTriggerTypes[source].recipients?.some(({ key }) => key === phone_number) && numberFault(phone_number),
    subject: textFault(subject, 255),
    content: textFault(content, longestSms),
  }),
  async run(context, { phone_number, subject, content }, happening) {
    const { recipients = {} } = happening
    // Asks whether the key exists, not whether it has a value. A customer without a number thus
    // ends in the refusal below, instead of his key being dialled as a number.
    const receiver =
      phone_number in recipients ? recipients[phone_number] : { to: await dialledNumber(context, phone_number) }
    if (!receiver) throw new Refusal(409, texts.no_customer)
    return sendSms(context, [receiver], { subject: fill(subject, happening), content: fill(content, happening) })
  },
}

const whatsapp: Action<WhatsappDetails> = {
  // `chat` is a number to dial or an object with the id of a chat, depending on `is_phone_number`.
  // The content is not checked here, so `run` refuses it if nothing is left after filling.
  faults: ({ chat, is_phone_number }) => ({
    chat: is_phone_number ? numberFault(chat) : !['string', 'number'].includes(typeof asObject(chat).id) && 'required',
  }),
  async run(context, { chat, is_phone_number, content }, happening, { member_id }) {
    await requireConnected(context, member_id)
    const body = fill(content, happening)
    if (!body) throw new Refusal(409, texts.no_content)
    const to = is_phone_number ? await dialledNumber(context, String(chat)) : String(asObject(chat).id)
    return sendAll(context, 'whatsapp', [{ to, subject: null, body }])
  },
}

/**
 * The details differ by kind, yet fit `Action<unknown>` because `run` is declared as a method,
 * whose parameters TypeScript compares loosely. Declared as a function property, it would not
 * compile under strict function types.
 */
export const actions: Record<ActionKind, Action<unknown>> = { mail, sms, 'member-whatsapp': whatsapp }
