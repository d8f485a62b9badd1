/*
 * Declares the tables for possible sales and for the people to contact about them. A project must
 * have an area, while its member and customer may be empty and become null when the row they point
 * to is deleted. A new project starts as pending and possible, with an expected amount and rate of
 * 0.
 */
import { projectStates, projectStatuses, projectTypes } from '@contract/projects'
import { text } from 'drizzle-orm/pg-core'
import { json, money, noon, quantity, ref, table } from '../../core/columns'
import { areas } from '../common/tables'
import { contactColumns, customers, type ContactPhone } from '../customers/tables'
import { members } from '../team/tables'

/** A possible sale that is followed until there is a contract, or until it is stopped or lost. */
export const projects = table(
  'crm_projects',
  {
    name: text().notNull(),
    type: text({ enum: projectTypes }).notNull().default('individuals'),
    status: text({ enum: projectStatuses }).notNull().default('pending'),
    state: text({ enum: projectStates }).notNull().default('possible'),
    member_id: ref(() => members, 'set null'),
    area_id: ref(() => areas).notNull(),
    customer_id: ref(() => customers, 'set null'),
    owner_name: text(),
    owner_phone: json<ContactPhone>(),
    consultant_name: text(),
    consultant_phone: json<ContactPhone>(),
    location: text(),
    expected_finish_date: noon(),
    expected_finish_amount: money().notNull().default(0),
    /** How likely the sale is, in percent. */
    expected_finish_rate: quantity().notNull().default(0),
    notes: text(),
  },
  { indexes: [['created_at']] },
)

/**
 * The contact columns come from the customers module, so a change there changes this table too.
 */
export const projectContacts = table('crm_project_contacts', {
  project_id: ref(() => projects, 'cascade').notNull(),
  ...contactColumns(),
})

export type ProjectRow = typeof projects.$inferSelect
