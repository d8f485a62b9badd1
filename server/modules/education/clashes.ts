import { and, asc, eq, gt, lt, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asDay, companyTimeZone } from '../../core/dates'
import { post } from '../../core/endpoint'
import { asId } from '../../core/query'
import { staffPath } from './access'
import { unlessRefused } from '../../core/refusal'
import { groupOf, keys, readSlots, readTimes, sessionsOf } from './sessions'
import { lecturers, rooms, sessions, type SessionRow } from './tables'

type Times = Pick<SessionRow, 'starts_at' | 'ends_at'>

/** A time at which the lecturer or the room of a planned session is taken already. */
export interface Clash extends Times {
  /** The lecturer's or the room's name. */
  name: string
}

const mostTold = 5

/** The times of the session or of the schedule in a form, which may not be complete yet. */
const plannedTimes = async (context: Context): Promise<Times[]> => {
  const { body } = context
  if (!Array.isArray(body.sessions)) return [await readTimes(context)]
  const [first, last] = [asDay(body.starts_at, context), asDay(body.ends_at, context)]
  const group = await groupOf(context, asId(body.group_id) ?? 0)
  if (!first || !last || !group) return []
  const timeZone = await companyTimeZone()(context)
  return sessionsOf(await readSlots(context, group, timeZone), first, last, timeZone)
}

const overlaps = (one: Times, other: Times) => one.starts_at < other.ends_at && other.starts_at < one.ends_at

/**
 * Which other sessions the lecturer or the room has at the same time. Forms only warn of them, because two groups can
 * be taught together.
 */
export const sessionClashes = post(
  `${staffPath}/sessions-clashes`,
  async context => {
    const { db, body } = context
    const planned = (await unlessRefused(plannedTimes(context))) ?? []
    const [from, to] = [
      new Date(Math.min(...planned.map(({ starts_at }) => starts_at.getTime()))),
      new Date(Math.max(...planned.map(({ ends_at }) => ends_at.getTime()))),
    ]
    const clashes: Clash[] = []
    for (const [table, column, id] of [
      [lecturers, sessions.lecturer_id, asId(body.lecturer_id)],
      [rooms, sessions.room_id, asId(body.room_id)],
    ] as const) {
      const [{ name } = {}] = id && planned.length ? await db.select().from(table).where(eq(table.id, id)) : []
      if (!id || !name) continue
      const taken = await db
        .select({ starts_at: sessions.starts_at, ends_at: sessions.ends_at })
        .from(sessions)
        .where(
          and(
            eq(column, id),
            ne(sessions.id, asId(body.id) ?? 0),
            lt(sessions.starts_at, to),
            gt(sessions.ends_at, from),
          ),
        )
        .orderBy(asc(sessions.starts_at))
      const both = planned.filter((one, at) => planned.some((other, place) => place < at && overlaps(one, other)))
      const found = [...taken.filter(one => planned.some(other => overlaps(one, other))), ...both]
      clashes.push(...found.map(({ starts_at, ends_at }) => ({ name, starts_at, ends_at })))
    }
    return { data: clashes.slice(0, mostTold) }
  },
  { can: [...keys] },
)
