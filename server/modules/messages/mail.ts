/*
 * Mails one text to many customers, either chosen by id or found by a filter, and counts how many
 * a filter would reach. Both sending routes gather their addressees first and end in mailTo, which
 * reads the text, hands the mails to the outbox and words the answer. Only the filter route passes
 * through withinLimit.
 */
import { done } from '../../core/answers'
import { asking } from '../../core/asking'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { textAsHtml } from '../../core/mail/text'
import { sendAll } from '../../core/outbox'
import { Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import {
  addressees,
  askingBy,
  chosenAudience,
  countAddressees,
  eachAddressOnce,
  filteredAudience,
  speaking,
  withinLimit,
  type Addressee,
} from './audience'
import { readComposition } from './composition'
import { texts } from './texts'

/**
 * `meant` is how many customers were asked for. Left out, it equals those found, so nobody counts
 * as left out. With 2 chosen and 1 found, the answer names 1 customer and 1 without an address.
 */
const mailTo = async (context: Context, found: Addressee[], meant = found.length) => {
  const { subject, text } = readComposition(context, 'message', 65_535)
  const body = textAsHtml(text)
  const mails = eachAddressOnce(found).map(({ to }) => ({ to, subject, body }))
  if (!(await sendAll(context, 'mail', mails)).carried) throw new Refusal(409, 'no_mail_provider')
  // Counted from `found`, before eachAddressOnce, so these are customers and not mails.
  const figures = { count: found.length, without: meant - found.length }
  return done(context, filled(figures.without ? texts.some_left_out : texts.on_the_way, figures))
}

const mailChosen = async (context: Context) => {
  const { audience, size } = await chosenAudience(context, context.body.customer_ids)
  return mailTo(context, await addressees(context, 'mail', audience), size)
}

/** The search in this dialog looks for the company's name, both when counting receivers and when sending. */
const filtered = (context: Context) => filteredAudience(asking(context, { searchBy: 'company_name' }))

const path = 'modules/common/resources/customers/bulk-mail'

export default [
  post(path, mailChosen, speaking),
  get(`${path}/filter`, async context => countAddressees(context, 'mail', await filtered(context)), speaking),
  post(
    `${path}/filter`,
    async context =>
      mailTo(context, withinLimit(await addressees(context, 'mail', await filtered(askingBy(context, context.body))))),
    speaking,
  ),
]
