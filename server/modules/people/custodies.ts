/*
 * Serves the kinds of property that can be handed to employees, and the record of who received
 * which and when it came back. The kinds are changed by those with the `admin` right, while
 * handing out hangs on a single right for every action. A custody is sent with its employee in
 * short and the property's id and name, and lists begin with what was received last.
 */
import { desc } from 'drizzle-orm'
import { asDay } from '../../core/dates'
import { one, only, record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { shortEmployee } from './employees'
import { faultOfName, hrPath } from './organization'
import { aboutCaller } from './own'
import { custodyProperties, employeeCustodies } from './tables'
import { texts } from './texts'

const propertyRecord = record(custodyProperties)
const custodyRecord = record(employeeCustodies, {
  employee: one('employee_id', () => shortEmployee),
  property: one('property_id', () => only(propertyRecord, ['id', 'name'])),
})

export type HrCustodyProperty = RecordFrom<typeof propertyRecord>
export type HrEmployeeCustody = RecordFrom<typeof custodyRecord>

const longestNotes = 190
const right = 'hr_view_employee_custodies'

export default [
  ...resource(`${hrPath}/custody-properties`, propertyRecord, {
    fields: ['name', 'notes'],
    search: ['name'],
    rights: { create: 'admin', update: 'admin', delete: 'admin' },
    // Notes of exactly 190 characters pass and 191 are refused; missing notes count as length 0.
    // Both faults can be reported at once, because a passing test spreads `false`, which adds
    // nothing.
    check: (_, values) => ({
      ...faultOfName(values),
      ...((values.notes?.length ?? 0) > longestNotes && { notes: 'too_long' as const }),
    }),
  }),
  ...resource(`${hrPath}/employee-custodies`, custodyRecord, {
    fields: ['employee_id', 'property_id', 'receive_date', 'return_date'],
    filters: ['employee_id'],
    where: { date_range: (range, context) => during(employeeCustodies.receive_date, range, context) },
    earnings: aboutCaller(employeeCustodies.employee_id),
    order: [desc(employeeCustodies.receive_date), desc(employeeCustodies.id)],
    rights: { view: right, create: right, update: right, delete: right },
    // Merges the stored row with the new values, so that sending only one of the two dates is
    // still checked against the other. Received on 10 March, a return on the 10th passes and one
    // on the 9th is refused. Without a return date there is nothing to compare.
    check(context, values, before) {
      const { receive_date, return_date } = { ...before, ...values }
      // Only the day counts, because the form has no time for returning it on the same day.
      if (return_date && asDay(return_date, context)! < asDay(receive_date, context)!)
        return { return_date: texts.returned_before }
    },
  }),
]
