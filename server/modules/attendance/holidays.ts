import { desc, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { hrPath } from '../people'
import { clockOf, daysOfHoliday, isPlausibleDate } from './calendar'
import { renewMonths } from './renewal'
import { holidays, type HolidayRow } from './tables'

const holidayRecord = record(holidays)
export type HrHoliday = RecordFrom<typeof holidayRecord>

/** When a day becomes a holiday, whoever was at work on it was neither late nor working overtime. */
const follow = async (context: Context, changed: (HolidayRow | undefined)[]) => {
  const timeZone = await clockOf(context)
  for (const holiday of changed) if (holiday) await renewMonths(context, daysOfHoliday(holiday, timeZone))
}

const right = 'hr_view_attendance_shifts'
const longestTitle = 56

export default resource(`${hrPath}/holidays`, holidayRecord, {
  fields: ['title', 'starts_at', 'ends_at'],
  search: ['title'],
  order: [desc(holidays.starts_at), desc(holidays.id)],
  rights: { create: right, update: right, delete: right },
  check(_context, values, before): FieldErrors | undefined {
    const { title, starts_at, ends_at } = { ...before, ...values } as HolidayRow
    if (title.length > longestTitle) return { title: 'too_long' }
    if (!isPlausibleDate(starts_at)) return { starts_at: 'wrong' }
    if (ends_at < starts_at) return { ends_at: 'before_start' }
    if (!isPlausibleDate(ends_at)) return { ends_at: 'wrong' }
  },
  saved: (context, holiday, _body, before) => follow(context, [before, holiday]),
  async remove(context, holiday) {
    await context.db.delete(holidays).where(eq(holidays.id, holiday.id))
    await follow(context, [holiday])
  },
})
