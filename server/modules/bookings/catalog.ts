/*
 * Builds the endpoints for the lists that bookings draw on: entity categories, reservation
 * categories, resources with a base tax, and timed events. Each table becomes a record, which
 * gives its exported type and is passed to `resource` with its own rights and options. The results
 * are spread into one array. The category and timed event records are exported because the records
 * of places and reservations embed them.
 */
import type { PermissionKey } from '@contract/apps'
import { and, desc, gt, isNull, lte, or } from 'drizzle-orm'
import { asMoment } from '../../core/dates'
import { record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { entityCategories, reservationCategories, resources, timedEvents } from './tables'

export const path = 'modules/pbs'

export const entityCategoryRecord = record(entityCategories)
export const reservationCategoryRecord = record(reservationCategories)
const resourceRecord = record(resources)
export const timedEventRecord = record(timedEvents)

export type EntityCategory = RecordFrom<typeof entityCategoryRecord>
export type ReservationCategory = RecordFrom<typeof reservationCategoryRecord>
export type BookingResource = RecordFrom<typeof resourceRecord>
export type TimedEvent = RecordFrom<typeof timedEventRecord>

/** A list is changed by those who change the records that use it. */
const changing = (users: 'entities' | 'reservations') => ({
  create: [`pbs_${users}_create`, `pbs_${users}_update`] as PermissionKey[],
  update: `pbs_${users}_update` as const,
  delete: [`pbs_${users}_update`, `pbs_${users}_delete`] as PermissionKey[],
})

const named = { fields: ['name'], search: ['name'] } as const

export const catalogEndpoints = [
  ...resource(`${path}/entities/categories`, entityCategoryRecord, {
    ...named,
    rights: changing('entities'),
    hasReaders: true,
  }),
  ...resource(`${path}/reservations/categories`, reservationCategoryRecord, {
    ...named,
    rights: changing('reservations'),
    hasReaders: true,
  }),
  ...resource(`${path}/resources`, resourceRecord, {
    fields: ['name', 'base_tax'],
    rights: changing('reservations'),
    hasReaders: true,
    search: ['name'],
    check: (_context, values) => faultsOfNegatives(values, ['base_tax']),
  }),
  ...resource(`${path}/timed-events`, timedEventRecord, {
    fields: ['name', 'starts_at', 'ends_at'],
    search: ['name'],
    where: {
      /** Events that take place at that moment. */
      starts_at(given, context) {
        // The start counts and the end does not: an event from 18:00 to 20:00 matches at 18:00 but
        // not at 20:00. One without an end matches from its start onwards.
        const moment = asMoment(given, context)
        return (
          moment &&
          and(lte(timedEvents.starts_at, moment), or(isNull(timedEvents.ends_at), gt(timedEvents.ends_at, moment)))
        )
      },
    },
    // When a moment is asked for, the event that began last comes first, and the id decides
    // between equal starts.
    order: ({ query }) => [...(query.starts_at ? [desc(timedEvents.starts_at)] : []), desc(timedEvents.id)],
    rights: {
      create: 'pbs_timed_events_create',
      update: 'pbs_timed_events_update',
      delete: 'pbs_timed_events_delete',
    },
    // The sent values are laid over the stored ones, so changing only the end still compares it
    // with the stored start. Equal times pass, and so does an event without an end.
    check(_context, values, before): FieldErrors {
      const { starts_at, ends_at } = { ...before, ...values }
      return starts_at && ends_at && ends_at < starts_at ? { ends_at: 'before_start' } : {}
    },
  }),
]
