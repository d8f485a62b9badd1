import { holdsPlace } from '@contract/bookings'
import { clockText, onClock } from '@contract/time-zones'
import { and, asc, desc, eq, gt, gte, inArray, lt, ne, notInArray, or } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { asMoment, now } from '../../core/dates'
import { idsOf, only, record, type Found } from '../../core/record'
import { filled, type Words } from '../../core/texts'
import { entities, reservations, type ReservationRow } from './tables'
import { texts } from './texts'

const minute = 60_000
const hour = 60 * minute

/** How long the guests of a reservation without an end are assumed to stay. */
const usualStay = 12 * hour

type Times = Pick<ReservationRow, 'starts_at' | 'ends_at' | 'status'>

/** When a reservation is over. Guests who have checked out have left before its end. */
export const overAt = (context: Context, { starts_at, ends_at, status }: Times, before?: ReservationRow) => {
  const planned = ends_at ?? new Date(starts_at.getTime() + usualStay)
  if (status !== 'fulfilled') return planned
  const left = before?.status === 'fulfilled' ? before.over_at : now(context)
  return left < planned ? left : planned
}

/**
 * Whether a reservation lasts beyond a moment. Guests who have arrived keep their place after the planned end until they
 * are checked out, but not for ever. Nobody knows that of a later moment.
 */
export const lastsBeyond = (context: Context, moment: Date) => {
  const { over_at, status, starts_at } = reservations
  const since = new Date(moment.getTime() - usualStay)
  const areThere = moment.getTime() <= now(context).getTime() + minute
  return or(gt(over_at, moment), areThere ? and(eq(status, 'busy'), gt(starts_at, since)) : undefined)!
}

const holding = inArray(reservations.status, ['pending', 'busy'])

/** Makes simultaneous reservations of the same place run one after the other. */
export const takeTurnsAt = (context: Context, entity_id: number) =>
  takeTurns(context, `reservations of place ${entity_id}`)

/** The reservation that prevents this one. Without an end, both take the time for which the plan shows them. */
export const holderBeside = async (
  context: Context,
  wanted: Times & { id?: number; entity_id: number | null },
  except: number[] = [],
) => {
  const { entity_id, starts_at, status } = wanted
  if (!entity_id || !holdsPlace(status)) return undefined
  await takeTurnsAt(context, entity_id)
  const [holder] = await context.db
    .select({
      name: reservations.name,
      starts_at: reservations.starts_at,
      ends_at: reservations.ends_at,
      place: entities.name,
    })
    .from(reservations)
    .innerJoin(entities, eq(entities.id, reservations.entity_id))
    .where(
      and(
        eq(reservations.entity_id, entity_id),
        holding,
        notInArray(reservations.id, [wanted.id ?? 0, ...except]),
        or(
          eq(reservations.starts_at, starts_at),
          and(lt(reservations.starts_at, overAt(context, wanted)), lastsBeyond(context, starts_at)),
        ),
      ),
    )
    .orderBy(asc(reservations.starts_at))
    .limit(1)
  // Guests who are still there after their time have no end yet.
  return holder?.ends_at && holder.ends_at < starts_at ? { ...holder, ends_at: null } : holder
}

type Holder = NonNullable<Awaited<ReturnType<typeof holderBeside>>>

/** A moment on the caller's clock, as "2026/03/02 09:30 PM". */
const timeText = ({ timeZone }: Context, moment: Date) => {
  const { day, minutes } = onClock(moment, timeZone)
  const onDial = clockText((minutes % 720) + (minutes % 720 < 60 ? 720 : 0))
  const time = `${day.replaceAll('-', '/')} ${onDial}`
  return minutes < 720 ? { en: `${time} AM`, ar: `${time} ص` } : { en: `${time} PM`, ar: `${time} م` }
}

export const heldBy = (context: Context, { name, place, starts_at, ends_at }: Holder): Words => {
  const values = { guest: name, place, from: timeText(context, starts_at) }
  return ends_at
    ? filled(texts.held_until, { ...values, to: timeText(context, ends_at) })
    : filled(texts.held_from, values)
}

const shortReservation = only(record(reservations), [
  'id',
  'name',
  'status',
  'starts_at',
  'ends_at',
  'seats',
  'entity_id',
])

/**
 * For each place, the reservation at the requested moment, or the next one after it. For a moment in the past, guests
 * who have since checked out are included.
 */
const atMoment =
  (which: 'current' | 'upcoming') =>
  async (context: Context, rows: { id: number }[]): Promise<(Found<typeof shortReservation> | null)[]> => {
    if (!context.can('pbs_reservations_view')) return rows.map(() => null)
    const moment = asMoment(context.query.reservation_date, context) ?? now(context)
    const { entity_id, starts_at, status } = reservations
    // A reservation that begins within a minute counts as begun.
    const begun = new Date(moment.getTime() + minute)
    const found = await context.db
      .selectDistinctOn([entity_id])
      .from(reservations)
      .where(
        and(
          among(entity_id, idsOf(rows)),
          which === 'current' ? lt(starts_at, begun) : gte(starts_at, begun),
          lastsBeyond(context, moment),
          ne(status, 'canceled'),
        ),
      )
      // Whoever is there is shown before those who wait for the place.
      .orderBy(entity_id, ...(which === 'current' ? [desc(eq(status, 'busy')), desc(starts_at)] : [asc(starts_at)]))
    const told = await shortReservation.complete(context, found)
    const byPlace = new Map(told.map(reservation => [reservation.entity_id, reservation]))
    return rows.map(({ id }) => byPlace.get(id) ?? null)
  }

export const currentReservation = atMoment('current')
export const upcomingReservation = atMoment('upcoming')

/** Reservations that need this place now or later. */
export const stillReserved = (context: Context, entity_id: number) =>
  context.db.$count(
    reservations,
    and(eq(reservations.entity_id, entity_id), holding, lastsBeyond(context, now(context))),
  )
