/*
 * Serves the team's notes and limits private ones to their author and the members they name. The
 * same visibility idea goes on into the audit log: `saved` and `removed` both pass through
 * `untold`, which replaces the changed texts of a private note by a marker.
 */
import { eq, or, sql } from 'drizzle-orm'
import { hiddenChange } from '../../core/events'
import { asIds } from '../../core/query'
import { linked, record, tie, type RecordFrom } from '../../core/record'
import { enteredBy, resource } from '../../core/resource'
import { shortMember } from './members'
import { teamNoteMembers, teamNotes } from './tables'

const noteRecord = record(teamNotes, {
  members: linked(teamNoteMembers, 'note_id', 'member_id', () => shortMember),
})

export type TeamNote = RecordFrom<typeof noteRecord>

/** The audit log shows that a private note has changed or gone, but not its text. */
const untold = (before: Record<string, unknown>, after: Record<string, unknown> = {}) => {
  // After a removal `after` is empty, so both fields count as changed. If only the title of a
  // private note was edited, the result has `title` alone.
  const changed = ['title', 'description'].filter(field => before[field] !== after[field])
  // Either state being private is enough. Otherwise publishing a note would log its earlier
  // private text.
  return before.is_private || after.is_private ? Object.fromEntries(changed.map(field => [field, hiddenChange])) : {}
}

export default resource('modules/team/notes', noteRecord, {
  for: 'person',
  fields: ['title', 'description', 'is_private'],
  author: 'author_id',
  rights: { update: { all: 'admin' }, delete: { all: 'admin' } },
  search: ['title', 'description'],
  /** Only its author and the members that it names can see a private note. */
  scope: ({ member }) =>
    or(
      eq(teamNotes.is_private, false),
      eq(teamNotes.author_id, member!.id),
      sql`${teamNotes.id} in (select note_id from ${teamNoteMembers} where member_id = ${member!.id})`,
    ),
  complete: enteredBy('author_id'),
  // Without `member_ids` in the request the named members stay as they are. A new note has no
  // `before`, so nothing is masked for it.
  saved: async (context, note, { member_ids }, before) => ({
    ...(member_ids !== undefined &&
      (await tie(context, teamNoteMembers, { note_id: note.id }, 'member_id', asIds(member_ids)))),
    ...(before && untold(before, note)),
  }),
  removed: note => untold(note),
})
