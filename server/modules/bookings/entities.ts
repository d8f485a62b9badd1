/*
 * Serves the bookable places of a property and the positions of their boxes on the floor plan. A
 * created or changed place is tested by `check`, and `saved` then carries a new property or floor
 * over to its reservations. Deleting only sets `deleted_at`, which the scope uses to hide the row.
 * Steps that depend on other rows first take a turn: that of the property before its floors are
 * read, that of the place before its reservations are counted.
 */
import { mostFloors, mostPersons, withinPlan, type EntityLayout } from '@contract/bookings'
import { and, asc, eq, isNull } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { asId, asList, asNumber, asObject } from '../../core/query'
import { one, record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { differ, equals, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { filled } from '../../core/texts'
import { entityCategoryRecord, path } from './catalog'
import { currentReservation, stillReserved, takeTurnsAt, upcomingReservation } from './occupancy'
import { arrangeProperty, propertyResource } from './properties'
import { entities, reservations, type EntityRow } from './tables'
import { texts } from './texts'

const at = `${path}/entities`

const entityRecord = record(entities, {
  category: one('category_id', () => entityCategoryRecord),
  current_reservation: currentReservation,
  upcoming_reservation: upcomingReservation,
  is_of_others: shownOnlyWithout('pbs_entities_update'),
})
export type BookableEntity = RecordFrom<typeof entityRecord>

/** A place can be only on a floor that its property has. */
const faultOfFloor = async (context: Context, { property_id, floor_number }: EntityRow): Promise<FieldErrors> => {
  // The turn comes before the property is read. Lowering the number of floors takes the same turn,
  // so the number compared below cannot change between this test and the saving of the place.
  await arrangeProperty(context, property_id)
  const property = await propertyResource.seen(context, property_id)
  if (!property) return { property_id: 'missing_record' }
  return floor_number > Math.min(property.floors, mostFloors) ? { floor_number: texts.no_such_floor } : {}
}

const entityResource = resource(at, entityRecord, {
  fields: ['property_id', 'name', 'floor_number', 'seats', 'dimensions', 'type', 'category_id', 'base_price'],
  search: ['name'],
  filters: ['property_id', 'floor_number', 'category_id'],
  where: { floor: floor => equals(entities.floor_number, floor) },
  scope: () => isNull(entities.deleted_at),
  order: [asc(entities.id)],
  /** The plan of a floor shows all its places, so its list has no pages. */
  paged: ({ query }) => !(query.property_id && query.floor_number),
  rights: {
    view: ['pbs_entities_view', 'pbs_reservations_view'],
    create: 'pbs_entities_create',
    update: 'pbs_entities_update',
    delete: 'pbs_entities_delete',
  },
  // A new place that names neither floor nor seats is tested as floor 1 with 1 seat. A floor below
  // 1 is refused without reading the property. Otherwise the property is consulted only if the
  // property or floor changes, so renaming a place does not wait for a turn.
  async check(context, values, before): Promise<FieldErrors> {
    const place = { floor_number: 1, seats: 1, ...before, ...values } as EntityRow
    return {
      ...faultsOfNegatives(values, ['base_price']),
      ...((place.seats < 1 || place.seats > mostPersons) && { seats: texts.one_to_hundred }),
      ...(place.floor_number < 1
        ? { floor_number: texts.no_such_floor }
        : differ(values, before, 'property_id', 'floor_number') && (await faultOfFloor(context, place))),
    }
  },
  // A new place has no `before` and no reservations to move. For a changed one the update covers
  // past and canceled reservations too, since each reservation stores its own copy of property and
  // floor.
  async saved(context, row, _body, before) {
    // Its reservations move with it.
    if (before && differ(row, before, 'property_id', 'floor_number'))
      await context.db
        .update(reservations)
        .set({ property_id: row.property_id, floor: row.floor_number })
        .where(eq(reservations.entity_id, row.id))
  },
  // The turn must come before the count. A reservation made at the same time is then either
  // counted here, or waits and finds the place deleted when its own check reads it again.
  async remove(context, { id, name }) {
    await takeTurnsAt(context, id)
    if (await stillReserved(context, id)) throw new Refusal(409, filled(texts.still_reserved, { place: name }))
    await context.db
      .update(entities)
      .set({ deleted_at: now(context) })
      .where(eq(entities.id, id))
  },
})

const members = ['x', 'y', 'width', 'height'] as const

/**
 * Missing and null members are left out, while 0 is kept as a position. An object or array is
 * refused even where `asNumber` would make a number of it. `withinPlan` gets the layout last, once
 * its members are numbers.
 */
const readLayout = (given: unknown): EntityLayout => {
  const sent = asObject(given)
  const layout: EntityLayout = {}
  for (const name of members) {
    if (sent[name] === undefined || sent[name] === null) continue
    const number = asNumber(sent[name])
    if (number === undefined || typeof sent[name] === 'object') throw invalid({ editor_data: 'wrong' })
    layout[name] = number
  }
  return withinPlan(layout)
}

/**
 * Stores where somebody has moved the boxes. If some places have been deleted in the meantime, the others are still
 * saved.
 */
const saveLayout = async (context: Context) => {
  // If an id is sent twice, the later layout wins, because the map keeps one entry for each id.
  const layouts = new Map(
    asList(context.body.entities).map(entry => [asId(asObject(entry).id), readLayout(asObject(entry).editor_data)]),
  )
  const standing = and(among(entities.id, [...layouts.keys()].filter(Boolean)), isNull(entities.deleted_at))
  // Rows are locked in the order of their ids, so two people saving the same floor wait for each
  // other instead of deadlocking.
  const rows = await context.db.select().from(entities).where(standing).orderBy(entities.id).for('update')
  for (const before of rows) await updateRow(context, entityRecord, before, { editor_data: layouts.get(before.id) })
  return done(context, 'updated')
}

export const entityEndpoints = [...entityResource, put(`${at}/editor`, saveLayout, { can: 'pbs_entities_update' })]
