import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Message } from '../carrier'
import { keepPrivate } from '../folder'
import type { Tenant } from '../tenants'

/** Writes each mail as a page into a folder, for people who try the suite without a mail server. */
export const mailFolder = (folder: string) => {
  keepPrivate(folder)
  return async ({ id, to, subject, body, attachment, envelope }: Message, tenant: Tenant) => {
    const file =
      attachment &&
      `<p><a download="${attachment.filename}" href="data:${attachment.contentType};base64,${attachment.content}">${attachment.filename}</a></p>\n`
    writeFileSync(
      join(folder, `${tenant.subdomain}-${String(id).padStart(6, '0')}.html`),
      `<!doctype html><meta charset="utf-8"><!-- ${JSON.stringify({ to, subject, ...envelope }).replaceAll('--', '')} -->\n${body}\n${file ?? ''}`,
    )
  }
}
