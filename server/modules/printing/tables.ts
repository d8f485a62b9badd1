import { text } from 'drizzle-orm/pg-core'
import { html, ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** The columns that all kinds of templates have. */
export const templateColumns = () => ({
  name: text().notNull(),
  /** Rich text with tags for values of the printed record. */
  content: html().notNull(),
  member_id: ref(() => members, 'set null'),
})

export const printableTemplates = table('printable_templates', {
  ...templateColumns(),
  target: text({ enum: ['crm-customer-quotation'] }).notNull(),
})
