/*
 * Holds the records of the bookings module in one store, a collection for each kind, and adds the
 * requests that go beyond plain reading and saving. The record types come from the server modules,
 * so a changed field there shows up here at compile time. An entity carries its current
 * reservation within itself. That is why the actions that change a reservation also correct the
 * loaded list of entities once the server has answered.
 */
import type { EntityLayout } from '@contract/bookings'
import type { BookingResource, EntityCategory, ReservationCategory, TimedEvent } from '@server/modules/bookings/catalog'
import type { BookableEntity } from '@server/modules/bookings/entities'
import type { Property } from '@server/modules/bookings/properties'
import type { Reservation } from '@server/modules/bookings/reservations'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { BookableEntity, BookingResource, Property, Reservation, TimedEvent }
/** The reservation that the plan shows at a place. */
export type SeatedReservation = NonNullable<BookableEntity['current_reservation']>

export const useBookingsStore = appStore(
  'pbs-store',
  'modules/pbs',
  {
    properties: collection<Property>(),
    entities: collection<BookableEntity>(),
    entity_categories: collection<EntityCategory>({ path: '/entities/categories' }),
    resources: collection<BookingResource>(),
    reservations: collection<Reservation>(),
    reservation_categories: collection<ReservationCategory>({ path: '/reservations/categories' }),
    timed_events: collection<TimedEvent>(),
  },
  ({ entities, reservations }) => ({
    /** The plan already shows the new positions, so the list in the store is not updated. */
    updateEntityEditorData: async (boxes: { id: number; layout: EntityLayout }[]) => {
      // The layout travels as JSON text within `editor_data`, not as a nested object.
      const sent = boxes.map(({ id, layout }) => ({ id, editor_data: JSON.stringify(layout) }))
      // All boxes go in a single request, so the caller can collect several moves and save them
      // together.
      await entities.client.put(`${entities.address}/editor`, { id: 'editor', entities: sent })
    },
    async updateReservation(reservation: AnyRecord) {
      const saved = await reservations.update(reservation)
      // The reservation may be on no loaded entity, for example when it is edited from a list.
      // Then there is nothing to correct.
      const shown = entities.list.data.find(({ current_reservation }) => current_reservation?.id === saved.id)
      // The existing object is changed, not replaced, so fields that the answer lacks are kept.
      if (shown) Object.assign(shown.current_reservation!, saved)
      return saved
    },
    /** `replaces` is the reservation that the plan has shown at this place. */
    async updateReservationEntity(id: Id, entity_id: Id, replaces?: Id) {
      // The list is touched only after this succeeds. If the request fails, the reservation stays
      // shown at its old place.
      const moved = await reservations.at(`/${id}/entity`).update({ entity_id, replaces })
      // Empties the place that was left. If reservation 7 moves from entity 3 to entity 5, entity
      // 3 gets null, while entity 5 is skipped and is not filled here.
      for (const entity of entities.list.data)
        if (entity.id !== entity_id && entity.current_reservation?.id === moved.id) entity.current_reservation = null
      return moved
    },
    exportReservations: (params: AnyRecord) => reservations.exportFile(params),
  }),
)
