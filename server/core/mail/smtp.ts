import { Socket } from 'node:net'
import { createTransport } from 'nodemailer'
import { Refused, type MailedFile } from '../carrier'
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
}

/** Most milliseconds for one mail. A host that keeps answering but never finishes would block all other mails. */
const longest = 2 * 60_000

export const sendBySmtp = async (
  { host, port, secure = false, user, password }: SmtpServer,
  mail: Mail,
  within = longest,
) => {
  const { address, near } = await reach(host)
  const socket = new Socket().on('error', () => {})
  const giveUp = setTimeout(() => socket.destroy(new Error(`${host} has not taken the mail in time`)), within)
  const transport = createTransport({
    socket,
    host: address,
    port,
    secure,
    // Mail servers in the own network often have no certificate.
    requireTLS: !secure && !near,
    tls: { servername: host },
    auth: user ? { user, pass: password } : undefined,
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: 30_000,
  })
  try {
    const { attachment, ...text } = mail
    await transport.sendMail({ ...text, attachments: attachment ? [{ ...attachment, encoding: 'base64' }] : [] })
  } catch (error: any) {
    throw error.responseCode >= 500 ? new Refused(error.message) : error
  } finally {
    clearTimeout(giveUp)
    socket.destroy()
    transport.close()
  }
}
