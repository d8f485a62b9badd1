/*
 * Fills the positions table with demo routes for a few members, one closed loop of points for
 * each.
 */
import type { Seeding } from '../../core/seeding'
import { memberLocationRecords } from './tables'

/** Yesterday's routes of the sales team: from the office through the town and back. */
export const sample = async ({ db, members, random, daysAgo }: Seeding) => {
  const office = { lat: 30.0596, lon: 31.2173 }
  const steps = 36
  for (const member_id of members.slice(1, 4)) {
    const [start, heading] = [daysAgo(1, 7).getTime(), random() * 2 * Math.PI]
    // Subtracting the wave at step 0 starts and ends the loop at the office, give or take the
    // random 0.005 degrees.
    const away = (wave: (angle: number) => number, step: number) =>
      0.03 * (wave(heading + (2 * Math.PI * step) / steps) - wave(heading)) + 0.005 * random()
    // 37 points five minutes apart cover three hours, from 7 to 10.
    await db.insert(memberLocationRecords).values(
      Array.from({ length: steps + 1 }, (_, step) => ({
        member_id,
        coords: { lat: office.lat + away(Math.sin, step), lon: office.lon + away(Math.cos, step) },
        created_at: new Date(start + step * 300_000),
      })),
    )
  }
}
