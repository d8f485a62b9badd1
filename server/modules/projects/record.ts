/*
 * Describes how a project is read, in full with its member, customer, contacts and files, or in
 * the short form for quotations. Both forms share one way of reading the area.
 */
import { notInArray } from 'drizzle-orm'
import { many, one, only, record, type RecordFrom } from '../../core/record'
import { areaRecord } from '../common/areas'
import { shortCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { projectContacts, projects } from './tables'

const area = one('area_id', () => areaRecord)

export const projectRecord = record(projects, {
  area,
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => shortCustomer),
  contacts: many(() => record(projectContacts), 'project_id'),
  files: attachedFiles(projects),
})

// Contracted, stopped and losted projects do not meet this condition for a handover. A new closing
// status would have to be added to the list.
handsOverRecords(projectRecord, 'member_id', () => notInArray(projects.status, ['contracted', 'stopped', 'losted']))

/** A project inside quotations, also when they are printed. */
export const shortProject = only(record(projects, { area }), [
  'id',
  'name',
  'customer_id',
  'area',
  'owner_name',
  'consultant_name',
  'notes',
])

export type CrmProject = RecordFrom<typeof projectRecord>
