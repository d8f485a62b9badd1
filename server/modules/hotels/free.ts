import { and, eq, gt, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { today } from '../../core/dates'
import { Refusal } from '../../core/refusal'
import { filled, type Words } from '../../core/texts'
import { packages, rooms, stays, type PackageRow, type StayRow } from './tables'
import { texts } from './texts'

/** A longer stay is a typing error in the year. */
export const mostNights = 366

const usualNights = 31

/** Whether a package has a hotel, and it is not canceled. */
export const needsRooms = (sold: Pick<PackageRow, 'is_hotel_reservation' | 'hotel_reservation_status'>) =>
  sold.is_hotel_reservation && sold.hotel_reservation_status !== 'cancelled'

/** Every stay needs its room, unless it is canceled or its package needs none. */
export const holding = sql`${stays.declined_at} is null and not exists (
  select from ${packages} where ${packages.id} = ${stays.reservation_id}
    and (${packages.hotel_reservation_status} = 'cancelled' or not ${packages.is_hotel_reservation}))`

/** The nights of a stay between two days. The day of departure is not a night. */
const nights = (first: SQL, last: SQL) => sql`generate_series(${first}, ${last} - 1, interval '1 day') night`

/**
 * Refuses new stays if more stays than rooms would fall on the same night. If two people take the last room at the same
 * time, the second waits here and is refused.
 */
export const refuseFull = async (
  context: Context,
  taken: Pick<StayRow, 'id' | 'room_id'>[],
  text: Words = texts.room_full,
) => {
  const { db } = context
  for (const room of [...new Set(taken.map(({ room_id }) => room_id))].sort((one, other) => one - other))
    await takeTurns(context, `nights of room ${room}`)
  const ids = taken.map(({ id }) => id)
  const wanted = sql`(
    select distinct ${stays.room_id} as room, night::date as night
    from ${stays}, ${nights(sql`${stays.starts_at}`, sql`${stays.ends_at}`)} where ${among(stays.id, ids)} and ${holding}) wanted`
  const held = sql`(select count(*) from ${stays}
    where ${stays.room_id} = wanted.room and ${stays.starts_at} <= wanted.night and ${stays.ends_at} > wanted.night and ${holding})`
  const [full] = await db
    .select({ room: rooms.name, night: sql<string>`wanted.night::text` })
    .from(rooms)
    .innerJoin(wanted, eq(rooms.id, sql`wanted.room`))
    .where(sql`${held} > ${rooms.stock}`)
    .orderBy(sql`wanted.night`)
    .limit(1)
  if (full) throw new Refusal(409, filled(text, { ...full, night: full.night.replaceAll('-', '/') }))
}

/** Refuses fewer rooms than are booked for a coming night. */
export const refuseTooFew = async (context: Context, room_id: number) => {
  const coming = and(eq(stays.room_id, room_id), gt(stays.ends_at, today(context)))
  await refuseFull(context, await context.db.select().from(stays).where(coming), texts.more_are_booked)
}

/**
 * The rooms that are full on at least one night of a stay. With the condition on the company, the database checks row
 * security once and not for each row.
 */
export const fullRooms = async ({ db, tenant }: Context, first: string, last: string) => {
  const days = nights(sql`greatest(${stays.starts_at}, ${first}::date)`, sql`least(${stays.ends_at}, ${last}::date)`)
  const held = sql`(
    select ${stays.room_id} as room, count(*) as stays from ${stays}, ${days}
    where ${stays.tenant_id} = ${tenant.id} and ${stays.starts_at} < ${last}::date and ${stays.ends_at} > ${first}::date
      and (${stays.nights} > ${usualNights}::int or ${stays.starts_at} > ${first}::date - ${usualNights}::int)
      and ${holding} group by ${stays.room_id}, night) held`
  const found = await db
    .selectDistinct({ id: rooms.id })
    .from(rooms)
    .innerJoin(held, sql`held.room = ${rooms.id} and held.stays >= ${rooms.stock}`)
  return found.map(({ id }) => id)
}

export const staysOf = ({ db }: Context, reservation_id: number) =>
  db.select().from(stays).where(eq(stays.reservation_id, reservation_id)).orderBy(stays.id)
