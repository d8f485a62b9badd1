import type { Db } from './database'
import { callHost, type Call } from './outbound'
import type { Tenant } from './tenants'

export interface MailedFile {
  filename: string
  contentType: string
  /** In Base64. */
  content: string
}

/** Who else gets a mail, and who sends it if it is not the company itself. */
export interface Envelope {
  cc?: string
  bcc?: string
  from?: string
  from_name?: string
  reply_to?: string
}

export interface Message {
  id: number
  to: string
  subject: string | null
  /** HTML for mails, plain text for the others. */
  body: string
  attachment?: MailedFile | null
  envelope?: Envelope | null
  /** Most milliseconds for it, if somebody waits. */
  within?: number
}

/** Sends a message to its provider, or throws. */
export type Carrier = (message: Message) => Promise<unknown>

/** Finds the company's own carrier for a channel; none if it has not set one up. */
export type FindCarrier = (scope: { db: Db; tenant: Tenant }) => Promise<Carrier | undefined>

/** The provider has refused the message and would refuse it again, so it is not tried again. */
export class Refused extends Error {
  constructor(
    message: string,
    /** With which status a web interface has refused it. */
    readonly status?: number,
  ) {
    super(message)
  }
}

/** The provider takes nothing for this receiver now, as if his mailbox were full. That says nothing of other messages. */
export class ReceiverAway extends Error {}

/** Calls an outside service. Throws if the service does not accept the call. */
export const handTo = async (url: string, call: Call) => {
  const { status, text } = await callHost(url, call)
  if (status >= 200 && status < 300) return
  const reason = `${new URL(url).host} answers ${status}${text && `: ${text.slice(0, 300)}`}`
  throw status >= 500 || status === 429 ? new Error(reason) : new Refused(reason, status)
}

/** Sends a form to the web interface of a provider. */
export const hand = (url: string, body: Record<string, string>, headers: Call['headers'] = {}) =>
  handTo(url, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded', ...headers },
    body: new URLSearchParams(body).toString(),
  })

/** The same with a file in the field "attachment". */
export const handWithFile = async (
  url: string,
  body: Record<string, string>,
  { filename, contentType, content }: MailedFile,
  headers: Call['headers'] = {},
) => {
  const form = new FormData()
  for (const [name, value] of Object.entries(body)) form.append(name, value)
  form.append('attachment', new Blob([Buffer.from(content, 'base64')], { type: contentType }), filename)
  const encoded = new Response(form)
  return handTo(url, {
    method: 'POST',
    headers: { 'content-type': encoded.headers.get('content-type')!, ...headers },
    body: Buffer.from(await encoded.arrayBuffer()),
  })
}
