import type { SettingDefinition } from '@contract/settings'
import { eq } from 'drizzle-orm'
import { createHmac } from 'node:crypto'
import { hand, handWithFile, type FindCarrier } from '../../core/carrier'
import { sendBySmtp, type Mail } from '../../core/mail/smtp'
import { asObject } from '../../core/query'
import { users } from '../auth/tables'
import { members } from '../team/tables'
import { settingValue } from './values'

type Given = Record<string, string | undefined>

/** Amazon's mail servers need a password that is worked out from the secret key and the region. */
const sesPassword = (secret: string, region: string) => {
  const key = ['11111111', region, 'ses', 'aws4_request', 'SendRawEmail'].reduce<string | Buffer>(
    (signed, part) => createHmac('sha256', signed).update(part).digest(),
    `AWS4${secret}`,
  ) as Buffer
  return Buffer.concat([Buffer.from([4]), key]).toString('base64')
}

const isAddress = (text = '') => text.length <= 254 && /^[^\s@]+@[^\s@]+$/.test(text)

/** Most providers accept only mails that come from an address of the account itself. */
const from = (mail: Mail, address: string): Mail =>
  mail.from.address === address
    ? mail
    : { ...mail, from: { ...mail.from, address }, replyTo: mail.replyTo ?? mail.from.address }

interface Provider {
  needs: string[]
  send(given: Given, mail: Mail): Promise<unknown>
}

/** By the name of the driver in the tenant's settings. */
export const mailProviders: Record<string, Provider> = {
  smtp: {
    needs: ['host'],
    send: ({ host = '', port, encryption, username, password }, mail) => {
      const secure = encryption === 'ssl' || port === '465'
      return sendBySmtp(
        { host, port: Number(port) || (secure ? 465 : 587), secure, user: username, password },
        isAddress(username) ? from(mail, username!) : mail,
      )
    },
  },
  ses: {
    needs: ['key', 'secret', 'region'],
    send: ({ key, secret = '', region = '' }, mail) =>
      sendBySmtp(
        { host: `email-smtp.${region}.amazonaws.com`, port: 587, user: key, password: sesPassword(secret, region) },
        mail,
      ),
  },
  mailgun: {
    needs: ['domain', 'secret'],
    send: ({ domain = '', secret, endpoint }, mail) => {
      const { from: sender, replyTo, to, cc, bcc, subject, html } = from(mail, `no-reply@${domain}`)
      const host = endpoint?.replace(/(?<!\/)\/+$/, '') || 'api.mailgun.net'
      const url = `${/^https?:/.test(host) ? host : `https://${host}`}/v3/${encodeURIComponent(domain)}/messages`
      const form = {
        from: `"${sender.name.replace(/["\\\r\n]/g, '')}" <${sender.address}>`,
        to,
        ...(cc && { cc }),
        ...(bcc && { bcc }),
        subject,
        html,
        ...(replyTo && { 'h:Reply-To': replyTo }),
      }
      const headers = { authorization: `Basic ${Buffer.from(`api:${secret}`).toString('base64')}` }
      const handed = mail.attachment ? handWithFile(url, form, mail.attachment, headers) : hand(url, form, headers)
      return handed.catch(error => {
        // A wrong key is corrected sooner or later.
        throw error.status === 401 ? new Error(error.message) : error
      })
    },
  },
  postmark: {
    needs: ['token'],
    send: ({ token }, mail) =>
      sendBySmtp({ host: 'smtp.postmarkapp.com', port: 587, user: token, password: token }, mail),
  },
}

/** The stored settings of a provider. Blanks around a pasted key are removed. */
export const providerSettings = (stored: unknown): Given =>
  Object.fromEntries(Object.entries(asObject(stored)).map(([name, value]) => [name, String(value ?? '').trim()]))

/** Whether the company's mails leave by this setting: it names their provider or their sender, or holds the account. */
export const carriesMail = async (scope: Parameters<FindCarrier>[0], { group, key }: SettingDefinition) => {
  // Without a provider this address only stands on invoices.
  if (group === 'invoices') return key === 'issuer_email' && Boolean(await mailCarrier(scope))
  return (
    group === 'third_party' &&
    ['mail_driver', `mail_${await settingValue(scope, group, 'mail_driver')}_integration`].includes(key)
  )
}

/** The company's provider, or that by which it would send with these changed settings. */
export const mailCarrier = async (
  scope: Parameters<FindCarrier>[0],
  changed: Record<string, unknown> = {},
): ReturnType<FindCarrier> => {
  const setting = async (key: string, group = 'third_party') =>
    (changed[key] ?? (await settingValue(scope, group, key))) as string
  const driver = await setting('mail_driver')
  const provider = Object.hasOwn(mailProviders, driver) ? mailProviders[driver] : undefined
  if (!provider) return
  const given = providerSettings(await setting(`mail_${driver}_integration`))
  if (provider.needs.some(name => !given[name])) return

  const name = (await settingValue<string>(scope, 'general', 'app_name')) || scope.tenant.name
  const issuer = await setting('issuer_email', 'invoices')
  const [owner] = await scope.db
    .select({ email: users.email })
    .from(members)
    .innerJoin(users, eq(users.id, members.user_id))
    .where(eq(members.is_owner, true))
  const address = isAddress(issuer ?? '') ? issuer : (owner?.email ?? '')
  return ({ to, subject, body, attachment, envelope, within }) => {
    const { cc, bcc, from, from_name, reply_to: replyTo } = envelope ?? {}
    const sender = { name: from_name || name, address: from || address }
    const mail = { from: sender, replyTo, to, cc, bcc, subject: subject ?? '', html: body, attachment, within }
    return provider.send(given, mail)
  }
}
