/*
 * Decides whether a visit may be saved with the position it carries. checkVisitPlace first passes
 * over calls that need no check, then measures the way to each known place of the customer and
 * looks only at the nearest. Returning means that the visit is accepted, and a refusal is thrown.
 */
import { isTruthy } from '@contract/values'
import { eq } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import type { Context } from '../../core/context'
import { kilometersBetween, nearEnough, readPoint } from '../../core/places'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { customerBranches, customerContacts, customers } from '../customers/tables'
import { settingValue } from '../settings/values'
import type { CallRow } from './tables'
import { texts } from './texts'

/** A customer can be visited at his own address or at that of a branch or contact. */
const placesOf = async ({ db }: Context, id: number) => {
  // The same place may be found several times. That does no harm, because only the shortest
  // distance counts.
  const found = await db
    .select({ location: customers.location })
    .from(customers)
    .where(eq(customers.id, id))
    .unionAll(
      db
        .select({ location: customerBranches.location })
        .from(customerBranches)
        .where(eq(customerBranches.customer_id, id)),
    )
    .unionAll(
      db
        .select({ location: customerContacts.location })
        .from(customerContacts)
        .where(eq(customerContacts.customer_id, id)),
    )
  // Rows whose location yields no point drop out here, so the result can be empty.
  return found.flatMap(({ location }) => readPoint(location) ?? [])
}

/**
 * If the company requires it, a visit can be recorded only at the customer's place. Its notes can be completed
 * anywhere.
 */
export const checkVisitPlace = async (context: Context, call: CallRow, before?: CallRow) => {
  const { is_visit, customer_id, location } = call
  // An edit is measured again only if the customer or the position changes, or if the call was no
  // visit before. Positions are objects, so they are compared by content.
  const checked = before?.is_visit && before.customer_id === customer_id && isDeepStrictEqual(before.location, location)
  if (!is_visit || checked || !isTruthy(await settingValue(context, 'crm', 'visit_location_strict'))) return
  if (!location) throw invalid({ location: texts.no_position }, texts.no_position)

  const places = (await placesOf(context, customer_id)).map(at => ({ at, away: kilometersBetween(at, location) }))
  const [nearest] = places.sort((one, other) => one.away - other.away)
  // A customer without any known place cannot be compared with, so the visit passes.
  if (!nearest || nearest.away <= nearEnough) return
  // With 1.2346 km this gives 1235 m for the message and 1.235 km in the data.
  const meters = Math.round(nearest.away * 1000)
  const data = {
    latitude: location.lat,
    longitude: location.lng,
    distance: meters / 1000,
    checkin_geo_latitude: nearest.at.lat,
    checkin_geo_longitude: nearest.at.lng,
  }
  throw new Refusal(422, filled(texts.too_far, { meters, most: nearEnough * 1000 }), undefined, { data })
}
