import { daysBetween, isWeekendDay, isWithin, type DaySpan } from '@contract/attendance'
import { weekendDays } from '@contract/employees'
import { isEmployedOn } from '@contract/salaries'
import { momentOn, onClock } from '@contract/time-zones'
import { and, gte, lt } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { companyTimeZone } from '../../core/dates'
import { departments, employees } from '../people/tables'
import { settingValue } from '../settings/values'
import { ruleNames, rulesSince } from './former-rules'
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
  const { db } = context
  const free = await holidaysIn(context, span)
  const { areUnchanged, ruleOn } = await rulesSince(context, span.first)
  const ofCompany = await settingValue<string[]>(context, 'human-resources', 'vacation_week_days')
  const weekends = new Map(
    (await db.select({ id: departments.id, days: departments.weekend_days }).from(departments)).map(
      ({ id, days }) => [id, days] as const,
    ),
  )
  const people = new Map(
    (
      await db
        .select({
          id: employees.id,
          department_id: employees.department_id,
          hire_date: employees.hire_date,
          leave_date: employees.leave_date,
          rehire_date: employees.rehire_date,
        })
        .from(employees)
        .where(employee_ids && among(employees.id, employee_ids))
    ).map(person => [person.id, person] as const),
  )
  const weekendOf = (employee_id: number, day: string) => {
    const { department_id } = people.get(employee_id) ?? {}
    const department = ruleOn(day, ruleNames.departmentOf(employee_id), department_id, employee_id)
    const weekend_days = department
      ? ruleOn(day, ruleNames.weekendOf(department), weekends.get(department), employee_id)
      : undefined
    return weekendDays({ weekend_days: weekend_days ?? [] }, ruleOn(day, ruleNames.weekend, ofCompany, employee_id))
  }
  const isHoliday = (day: string) => isWithin(free, day)
  const isDayOff = (employee_id: number, day: string) => isWeekendDay(weekendOf(employee_id, day), day)
  // Many employees are away on the same days, so each count is kept.
  const counted = new Map<string, number>()
  return {
    isHoliday,
    isDayOff,
    ruleOn,
    /** Whether somebody who was absent on a day has missed work: not before he came, nor once he had left. */
    isMissed: (employee_id: number, day: string) =>
      !isHoliday(day) && !isDayOff(employee_id, day) && isEmployedOn(people.get(employee_id) ?? {}, day),
    countWorkingDays(employee_id: number, { first, last }: DaySpan) {
      const alike = areUnchanged ? weekendOf(employee_id, first).join() : `employee ${employee_id}`
      const key = `${first} ${last} ${alike}`
      const days =
        counted.get(key) ??
        daysBetween(first, last).filter(day => !isHoliday(day) && !isDayOff(employee_id, day)).length
      counted.set(key, days)
      return days
    },
  }
}
