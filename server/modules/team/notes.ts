import { eq, or, sql } from 'drizzle-orm'
import { asIds } from '../../core/query'
import { linked, record, tie, type RecordFrom } from '../../core/record'
import { resource } from '../../core/resource'
import { memberRecord } from './members'
import { teamNoteMembers, teamNotes } from './tables'

const noteRecord = record(teamNotes, {
  members: linked(teamNoteMembers, 'note_id', 'member_id', () => memberRecord),
})

export type TeamNote = RecordFrom<typeof noteRecord>

export default resource('modules/team/notes', noteRecord, {
  for: 'person',
  fields: ['title', 'description', 'is_private'],
  search: ['title', 'description'],
  /** A private note is there for the members it names, and for its author. */
  scope: ({ member }) =>
    or(
      eq(teamNotes.is_private, false),
      eq(teamNotes.author_id, member!.id),
      sql`${teamNotes.id} in (select note_id from ${teamNoteMembers} where member_id = ${member!.id})`,
    ),
  check: ({ member }, values, before) => void (before || Object.assign(values, { author_id: member!.id })),
  saved: async (context, { id }, { member_ids }) => {
    if (member_ids !== undefined) return tie(context, teamNoteMembers, { note_id: id }, 'member_id', asIds(member_ids))
  },
})
