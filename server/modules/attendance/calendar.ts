import { isWeekendDay, isWithin, workingDays, type DaySpan } from '@contract/attendance'
import { weekendDays } from '@contract/employees'
import { momentOn, onClock } from '@contract/time-zones'
import { and, eq, gte, lt } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { companyTimeZone } from '../../core/dates'
import { departments, employees } from '../people/tables'
import { settingValue } from '../settings/values'
import { holidays, type HolidayRow } from './tables'

/** Holidays and days off follow the company's clock, whatever the caller's phone or browser says. */

export const clockOf = (context: Context) => companyTimeZone()(context)

/** Other years are typing errors, and calendars cannot calculate with them. */
export const isPlausibleDate = (moment: Date) => moment.getUTCFullYear() >= 1970 && moment.getUTCFullYear() < 3000

/** A holiday includes its whole first and last day. */
export const daysOfHoliday = ({ starts_at, ends_at }: Pick<HolidayRow, 'starts_at' | 'ends_at'>, timeZone: string) => ({
  first: onClock(starts_at, timeZone).day,
  last: onClock(ends_at, timeZone).day,
})

export const holidaysIn = async (context: Context, { first, last }: DaySpan) => {
  const timeZone = await clockOf(context)
  const found = await context.db
    .select()
    .from(holidays)
    .where(
      and(gte(holidays.ends_at, momentOn(first, 0, timeZone)), lt(holidays.starts_at, momentOn(last, 1440, timeZone))),
    )
    .orderBy(holidays.starts_at)
  return found.map(holiday => ({ ...holiday, ...daysOfHoliday(holiday, timeZone) }))
}

/** The days of a period on which these employees, or all employees, have to work. */
export const workCalendar = async (context: Context, span: DaySpan, employee_ids?: readonly number[]) => {
  const free = await holidaysIn(context, span)
  const ofCompany = await settingValue<string[]>(context, 'human-resources', 'vacation_week_days')
  const rows = await context.db
    .select({ id: employees.id, weekend_days: departments.weekend_days })
    .from(employees)
    .innerJoin(departments, eq(departments.id, employees.department_id))
    .where(employee_ids && among(employees.id, employee_ids))
  const byEmployee = new Map(rows.map(department => [department.id, weekendDays(department, ofCompany)]))
  const weekendOf = (employee_id: number) => byEmployee.get(employee_id) ?? ofCompany
  // Many employees are away on the same days, so each count is kept.
  const counted = new Map<string, number>()
  return {
    isHoliday: (day: string) => isWithin(free, day),
    isDayOff: (employee_id: number, day: string) => isWeekendDay(weekendOf(employee_id), day),
    countWorkingDays(employee_id: number, period: DaySpan) {
      const weekend = weekendOf(employee_id)
      const key = `${period.first} ${period.last} ${weekend.join()}`
      const days = counted.get(key) ?? workingDays(period, free, weekend).length
      counted.set(key, days)
      return days
    },
  }
}
