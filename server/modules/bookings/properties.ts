/*
 * Serves the properties that contain the bookable places and keeps their floors consistent with
 * those places. `complete` adjusts the sent values, and `check` tests the number of floors.
 * Lowering that number or deleting a property first takes the turn from `arrangeProperty`, which
 * the floor check of a place takes as well, so no place can slip in between the test and the
 * change.
 */
import { mostFloors } from '@contract/bookings'
import { and, eq, gt, isNull, max } from 'drizzle-orm'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { only, record, type RecordFrom } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled } from '../../core/texts'
import { path } from './catalog'
import { entities, properties, type PropertyRow } from './tables'
import { texts } from './texts'

export const propertyRecord = record(properties)
export type Property = RecordFrom<typeof propertyRecord>

/** Includes the names of its floors. */
export const shortProperty = only(propertyRecord, ['id', 'name', 'type', 'floors', 'floor_names'])

/**
 * Adds, moves and deletes the places of a property one after the other, so that no place remains on a floor that no
 * longer exists.
 */
export const arrangeProperty = (context: Context, id: number) => takeTurns(context, `places of property ${id}`)

/**
 * Deleted places do not count, so they block neither the removal of floors nor that of the
 * property.
 */
const standing = (id: number) => and(eq(entities.property_id, id), isNull(entities.deleted_at))

const faultOfFloors = async (
  context: Context,
  { id, floors: before }: PropertyRow,
  floors: number,
): Promise<FieldErrors> => {
  // Only lowering the number can strand a place, so other changes need no turn. Going from 5
  // floors to 3 with places on floors 2 and 4 is refused and names floor 4. If no place is above
  // the new limit, `max` gives null and the change passes.
  if (floors >= before) return {}
  await arrangeProperty(context, id)
  const [{ highest }] = await context.db
    .select({ highest: max(entities.floor_number) })
    .from(entities)
    .where(and(standing(id), gt(entities.floor_number, floors)))
  return highest ? { floors: filled(texts.floors_in_use, { floor: highest }) } : {}
}

export const propertyResource = resource(`${path}/properties`, propertyRecord, {
  fields: ['name', 'type', 'floors', 'floor_names', 'address'],
  search: ['name'],
  scope: () => isNull(properties.deleted_at),
  rights: { create: 'pbs_properties_create', update: 'pbs_properties_update', delete: 'pbs_properties_delete' },
  complete(_context, values, before) {
    // Land has one floor whatever was sent, and a new property without a type counts as land.
    // Turning a building into land therefore lowers its floors, and `check` refuses that while a
    // place stands above floor 1.
    if ((values.type ?? before?.type ?? 'land') === 'land') values.floors = 1
    // A name that is not text becomes an empty one instead of being dropped, so the names after it
    // keep their positions. Anything but a list is left for `check` to refuse.
    if (Array.isArray(values.floor_names))
      values.floor_names = values.floor_names
        .slice(0, mostFloors)
        .map(name => (typeof name === 'string' ? name.trim() : ''))
  },
  async check(context, { floors, floor_names }, before): Promise<FieldErrors> {
    if (floor_names && !Array.isArray(floor_names)) return { floor_names: 'wrong' }
    if (floors === undefined) return {}
    if (floors < 1 || floors > mostFloors) return { floors: texts.one_to_hundred }
    return before ? faultOfFloors(context, before, floors) : {}
  },
  async remove(context, { id }) {
    await arrangeProperty(context, id)
    if (await context.db.$count(entities, standing(id))) throw new Refusal(409, texts.still_has_units)
    await context.db
      .update(properties)
      .set({ deleted_at: now(context) })
      .where(eq(properties.id, id))
  },
})
