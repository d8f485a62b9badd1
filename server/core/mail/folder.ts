import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Message } from '../carrier'
import type { Tenant } from '../tenants'

/**
 * Writes each mail as a page into a folder, for people who try the suite without a mail server. Other accounts of the machine
 * cannot read the mails, which hold links for new passwords. The rights of a folder that exists stay as they are.
 */
export const mailFolder = (folder: string) => {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return async ({ id, to, subject, body, attachment, envelope }: Message, tenant: Tenant) => {
    const file =
      attachment &&
      `<p><a download="${attachment.filename}" href="data:${attachment.contentType};base64,${attachment.content}">${attachment.filename}</a></p>\n`
    writeFileSync(
      join(folder, `${tenant.subdomain}-${String(id).padStart(6, '0')}.html`),
      `<!doctype html><meta charset="utf-8"><!-- ${JSON.stringify({ to, subject, ...envelope }).replaceAll('--', '')} -->\n${body}\n${file ?? ''}`,
      { mode: 0o600 },
    )
  }
}
