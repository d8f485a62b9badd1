/*
 * Builds the endpoints of three short lists, priorities, statuses and tags, from one shared
 * definition, so that a change to fields, rights or the color check applies to all three.
 */
import type { PgTable } from 'drizzle-orm/pg-core'
import { asc } from 'drizzle-orm'
import { record, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { priorities, statuses, tags } from './tables'

export const priorityRecord = record(priorities)
export const statusRecord = record(statuses)
export const tagRecord = record(tags)

/** Priorities, statuses and tags all have a name and a color. */
export type TaskClass = RecordFrom<typeof priorityRecord>

const isColor = (text: unknown) => /^#[\da-f]{6}$/i.test(String(text))

const classes = (name: string, type: typeof priorityRecord) =>
  resource(`modules/tm/${name}`, type, {
    fields: ['name', 'color', 'archived'],
    search: ['name'],
    filters: ['archived'],
    inPickers: { archived: false },
    rights: { create: 'tm_modify_resources', update: 'tm_modify_resources', delete: 'tm_modify_resources' },
    order: [asc(type.table.id)],
    // An update without a color passes, because undefined is skipped. `#12ab9F` is accepted,
    // `#fff` has too few digits and is answered with `wrong`.
    check: (_context, { color }) => {
      if (color !== undefined && !isColor(color)) return { color: 'wrong' }
    },
  })

/**
 * The cast switches off the type check, so a table passed here must itself have the columns that
 * `classes` uses.
 */
const alike = (type: { table: PgTable }) => type as unknown as typeof priorityRecord

export default [
  ...classes('priorities', priorityRecord),
  ...classes('statuses', alike(statusRecord)),
  ...classes('tags', alike(tagRecord)),
]
