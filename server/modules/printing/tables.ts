import { text } from 'drizzle-orm/pg-core'
import { html, ref, table } from '../../core/columns'
import { members } from '../team/tables'

export const printableTemplates = table('printable_templates', {
  name: text().notNull(),
  /** Rich text with tags that stand for values of the printed record. */
  content: html().notNull(),
  target: text({ enum: ['crm-customer-quotation'] }).notNull(),
  member_id: ref(() => members, 'set null'),
})
