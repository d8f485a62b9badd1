/*
 * Turns the monthly attendance answer into days and coloured marks. Days are `YYYY-MM-DD` strings,
 * whose alphabetical order is also their order in time, so ranges are checked by plain comparison.
 * `marksOfDay` combines the holiday, day off, attendances and absence, taking the text from
 * `attendanceDayStatus` and the tone from `toneOf`. It does not filter the attendances, so the
 * caller must pass those of this employee and day.
 */
import { checkoutOverdue } from '@contract/attendance'
import type { attendanceReport } from '@server/modules/attendance/reports'
import dayjs from 'dayjs'
import type { AnswerOf } from '@/components/report/use-report'
import { companyDay } from '@/core/company-time'
import { t } from '@/core/i18n'

// What the monthly grid shows of one employee on one day, by the company's calendar.

export type MonthAnswer = AnswerOf<typeof attendanceReport>
export type Employee = MonthAnswer['employees']['data'][number]
export type Attendance = MonthAnswer['attendances'][number]

/** The days of the chosen month, for example "2026-02-01". */
export const daysOfMonth = ({ month, year }: { month: number; year: number }) => {
  // `month` counts from zero: month 1 of 2026 starts at 2026-02-01 and gives 28 days.
  const first = dayjs(new Date(year, month, 1))
  return Array.from({ length: first.daysInMonth() }, (_, index) => first.add(index, 'day').format('YYYY-MM-DD'))
}

/**
 * Start and end are moments, so they are first turned into company days, and both of these days
 * count. If holidays overlap, the first in the list wins.
 */
export const holidayOfDay = (holidays: MonthAnswer['holidays'], day: string) =>
  holidays.find(({ starts_at, ends_at }) => companyDay(starts_at) <= day && day <= companyDay(ends_at))

export const attendanceDayStatus = ({ checkout_at, checkin_delay_minutes, checkout_early_minutes }: Attendance) => {
  if (!checkout_at) return checkin_delay_minutes > 0 ? 'checked_in_delay' : 'checked_in_on_time'
  return checkout_early_minutes > 0 ? 'checked_out_early' : 'checked_out_on_time'
}

export type MarkTone = 'light' | 'weekend' | 'success' | 'danger' | 'primary' | 'warning' | 'info' | 'dark'

/**
 * The order of the checks decides: a delay of 5 minutes with an early checkout of 1 gives
 * `warning`, and the same delay alone gives `danger`. Without a checkout, `success` lasts until
 * the checkout is overdue.
 */
const toneOf = (attendance: Attendance, now: Date): MarkTone => {
  const { checkout_at, checkin_delay_minutes, checkout_early_minutes } = attendance
  if (checkout_early_minutes > 0) return 'warning'
  if (checkout_at && !checkin_delay_minutes) return 'primary'
  if (checkin_delay_minutes > 0 || checkoutOverdue(attendance, now)) return 'danger'
  return checkout_at ? 'light' : 'success'
}

export interface Mark {
  tone: MarkTone
  text: string
}

interface Circumstances extends Pick<MonthAnswer, 'holidays' | 'absences'> {
  /**
   * Passed in rather than read from the clock, so that all marks can be judged at the same moment.
   */
  now: Date
}

/** The lines of a cell in the grid, from top to bottom. */
export const marksOfDay = (
  employee: Employee,
  attendances: Attendance[],
  day: string,
  { holidays, absences, now }: Circumstances,
): Mark[] => {
  const holiday = holidayOfDay(holidays, day)
  const free: Mark[] = holiday ? [{ tone: 'dark', text: `${t('hr.holidays')}: ${holiday.title}` }] : []
  // Ends here, so attendances on a day off are not shown, though a holiday keeps its line above.
  if (employee.days_off.includes(day)) return [...free, { tone: 'weekend', text: t('hr.weekend') }]
  const present = attendances.map((attendance): Mark => {
    const status = t(`hr.${attendanceDayStatus(attendance)}`)
    // `Number` drops the leading zero: "2026-03-06" gives 6.
    const date = `${t('shared.day')} ${Number(day.slice(8))}`
    return {
      tone: toneOf(attendance, now),
      text: `[${status}] ${date} ${attendance.shift?.name ?? ''}`.trimEnd(),
    }
  })
  // On a holiday without attendances only the holiday is shown, and nobody is marked as missing.
  if (present.length || holiday) return [...free, ...present]
  // Ids are compared as strings, so 7 and "7" match. The limits of an absence are compared as they
  // come, without `companyDay`, and both count.
  const isAbsent = absences.some(
    ({ employee_id, absent_starts_at, absent_ends_at }) =>
      String(employee_id) === String(employee.id) && absent_starts_at <= day && day <= absent_ends_at,
  )
  return [{ tone: 'light', text: t(isAbsent ? 'hr.absence' : 'hr.not_attended') }]
}
