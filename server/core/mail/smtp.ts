import { Socket } from 'node:net'
import { createTransport } from 'nodemailer'
import { ReceiverAway, Refused, type MailedFile } from '../carrier'
import { reach } from '../outbound'

interface SmtpServer {
  host: string
  port: number
  /** Encrypted from the first byte. Otherwise the connection switches to encryption before it sends anything. */
  secure?: boolean
  user?: string
  password?: string
}

export interface Mail {
  from: { name: string; address: string }
  replyTo?: string
  to: string
  cc?: string
  bcc?: string
  subject: string
  html: string
  attachment?: MailedFile | null
  /** Most milliseconds for it, if somebody waits. */
  within?: number
}

/** Most milliseconds for one mail. A host that keeps answering but never finishes would block all other mails. */
const longest = 2 * 60_000

/** Milliseconds for which a refused login is not tried again: some providers lock an account that goes on trying. */
const refusalHolds = 10_000
/** Logins that were refused just now, by host, user and password. */
const refusedLogins = new Map<string, Error>()
/** Logins by which a mail has left since they were last refused. */
const workingLogins = new Set<string>()

/**
 * Whether the server refuses the receiver, and not the company. Many name a wrong sender or a missing login only when they have
 * heard a receiver. Some look for the receiver in a "relay recipient table".
 */
const concernsReceiver = ({ rejected, responseCode, message }: any) => {
  if (!rejected || responseCode === 530) return false
  // His address may hold any word.
  const reason = rejected.reduce((text: string, address: string) => text.replaceAll(address, ''), message)
  return !/(?<![\d.])5\.(?:7\.\d|1\.[78]\b|4\.5\b)|relay(?! recipient table)|sender/i.test(reason)
}

export const sendBySmtp = async (
  { host, port, secure = false, user, password }: SmtpServer,
  { within, attachment, ...text }: Mail,
) => {
  const login = JSON.stringify([host, user, password])
  const refusal = refusedLogins.get(login)
  // Whoever waits for this mail may have corrected something at the provider.
  if (refusal && !within) throw refusal
  const most = within ?? longest
  const { address, near } = await reach(host)
  const socket = new Socket().on('error', () => {})
  const giveUp = setTimeout(() => socket.destroy(new Error(`${host} has not taken the mail in time`)), most)
  const transport = createTransport({
    socket,
    host: address,
    port,
    secure,
    // Mail servers in the own network often have no certificate, or one of their own.
    requireTLS: !secure && !near,
    tls: { servername: host, rejectUnauthorized: !near },
    auth: user ? { user, pass: password } : undefined,
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: most,
  })
  try {
    const attachments = attachment ? [{ ...attachment, encoding: 'base64' }] : []
    const { rejectedErrors: [refused] = [] } = await transport.sendMail({ ...text, attachments })
    refusedLogins.delete(login)
    workingLogins.add(login)
    // The other receivers have got it, and would get it twice.
    if (refused) throw new Refused(`${refused.recipient}: ${refused.message}`)
  } catch (error: any) {
    const { responseCode, code, message } = error
    // A busy provider refuses a right password now and then, so one refusal of a working login is forgiven.
    if (code === 'EAUTH' && responseCode >= 500 && !workingLogins.delete(login)) {
      refusedLogins.set(login, error)
      setTimeout(() => refusedLogins.delete(login), refusalHolds).unref()
    }
    // What concerns the company itself, as a wrong password, is corrected sooner or later.
    if (!concernsReceiver(error)) throw error
    throw responseCode >= 500 ? new Refused(message) : new ReceiverAway(message)
  } finally {
    clearTimeout(giveUp)
    socket.destroy()
    transport.close()
  }
}
