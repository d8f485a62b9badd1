/*
 * Declares the staff endpoints for lecturers and for session rooms by passing settings to
 * `resource`, and exports the routes of both as one list. Saving a lecturer can also renew fees,
 * which is the only step here that reaches beyond the saved row.
 */
import { eq } from 'drizzle-orm'
import { during, resource } from '../../core/resource'
import { staffPath } from './access'
import { renewFees } from './fees'
import { lecturerRecord, roomRecord } from './record'
import { lecturers as lecturersTable, rooms } from './tables'

const lecturers = resource(`${staffPath}/lecturers`, lecturerRecord, {
  fields: ['name', 'member_id', 'cost_type', 'cost_amount'],
  rights: {
    view: 'lms_view_lecturers',
    create: 'lms_modify_lecturers',
    update: 'lms_modify_lecturers',
    delete: 'lms_modify_lecturers',
  },
  alsoForPickers: { names: ['id', 'name', 'member_id'] },
  earnings: ({ member }) => eq(lecturersTable.member_id, member!.id),
  search: ['name'],
  // A body without a cost counts as 0 and passes, as 0 itself does; -1 is answered with
  // `not_negative`.
  check: (_context, { cost_amount = 0 }) => (cost_amount < 0 ? { cost_amount: 'not_negative' } : undefined),
  // On creation there is no `before`, so nothing is renewed. A changed name alone leaves the fees
  // as they are.
  async saved(context, lecturer, _body, before) {
    if (before && (before.cost_type !== lecturer.cost_type || before.cost_amount !== lecturer.cost_amount))
      await renewFees(context, lecturer)
  },
})

const sessionRooms = resource(`${staffPath}/session-rooms`, roomRecord, {
  fields: ['name', 'enabled'],
  rights: {
    create: 'lms_create_session_rooms',
    update: 'lms_update_session_rooms',
    delete: 'lms_delete_session_rooms',
  },
  search: ['name'],
  filters: ['enabled'],
  inPickers: { enabled: true },
  where: { date_range: (range, context) => during(rooms.created_at, range, context) },
})

export default [...lecturers, ...sessionRooms]
