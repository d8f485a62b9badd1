/*
 * Hires one employee and takes him through fines, absences, salaries and a loan, then lets a
 * member ask for things himself. Unlike a set of separate cases, these steps build on each other:
 * the first stores the employee's id, and later ones use it and the salaries already paid. Their
 * order therefore has to stay.
 */
import type { Trade } from '../company'
import { day, moment, monthly, workday } from '../dates'

const hr = 'modules/human-resources'

/** An employee with fines, absences, salaries and a loan, and what a member asks for. */
export const employing: Trade = ({ owner, karim }) => {
  // Set by the hiring step and read when later steps run. If hiring fails, it stays undefined for
  // them.
  let employee_id: number
  const fine = async (date: string, amount: number) => {
    const [type] = await owner.get(`${hr}/penalty-types`)
    // Without any penalty type the fine is still sent, with its type undefined.
    return owner.post(`${hr}/employee-penalties`, { employee_id, date, amount, penalty_type_id: type?.id })
  }
  /** HR approves a request and then says that it was carried out. */
  const approve = async (path: string) => {
    await owner.post(`${path}/approve`, { approved: true })
    // The record is read after the approval and sent back whole, so that this change does not put
    // back the state from before it.
    await owner.put(path, { ...(await owner.get(path)), apply_status: 'approved' })
  }
  const stayAway = async (from: string, until: string) => {
    const period = { absent_starts_at: from, absent_ends_at: until }
    const told = { employee_id, type: 'unpermissioned_absence', reason: 'Unknown', ...period }
    return `${hr}/absences/${(await owner.post(`${hr}/absences`, told)).id}`
  }
  const pay = async (months: number) => {
    const month = monthly(months, 15)
    // The server proposes the salary, so fines and absences have to be entered before this call.
    // The proposal's own id is dropped, and the month is given as its 15th.
    const proposed = await owner.get(`${hr}/employees/${employee_id}/settings?month_date=${month}`)
    await owner.post(`${hr}/employee-salaries`, { ...proposed, id: undefined, employee_id, month })
  }
  const borrow = (by: typeof owner, more = {}) => {
    // Three payments of 300, on the 10th of this month and the next two, make up the 900.
    const days = [0, 1, 2].map(months => monthly(months, 10))
    return by.post(`${hr}/loan-orders`, {
      loan_amount: 900,
      starts_at: days[0],
      ends_at: days[2],
      scheduled_payments: days.map(pay_at => ({ amount: 300, pay_at, status: 'pending' })),
      ...more,
    })
  }

  return {
    'an employee is hired': async () => {
      const hired = await owner.post(`${hr}/employees/settings`, {
        name: 'Worked Nadia',
        basic_salary_amount: 12_000,
        transportation_allowance_amount: 600,
        hire_date: day(-900),
        job_title: 'Clerk',
      })
      employee_id = hired.id
    },
    'two months with fines and an absence are paid': async () => {
      await fine(monthly(-3, 10), 120)
      await fine(monthly(-2, 10), 75)
      // A Monday and the Tuesday after it: if the 8th is a Wednesday, `workday` gives the 13th and
      // the 14th.
      await approve(await stayAway(workday(-3), workday(-3, 1)))
      await pay(-3)
      await pay(-2)
    },
    'a fine comes after its salary, and the next month has absences': async () => {
      // The step before has already paid this month.
      await fine(monthly(-2, 20), 33)
      await approve(await stayAway(workday(-1), workday(-1, 1)))
      // A single day one week later, left without approval, unlike the absence above.
      await stayAway(workday(-1, 7), workday(-1, 7))
    },
    'a loan': async () => approve(`${hr}/loan-orders/${(await borrow(owner, { employee_id })).id}`),
    'a member asks for a loan, for leave and to come late': async () => {
      // Karim asks for himself, so no `employee_id` is sent, and his requests stay unapproved.
      await borrow(karim)
      const leave = { type: 'paid_vacation', vacation_type: 'casual', reason: 'Ill' }
      await karim.post(`${hr}/absences`, { ...leave, absent_starts_at: workday(2), absent_ends_at: workday(2, 1) })
      const late = { type: 'delay', starts_at: moment(8, 7), ends_at: moment(8, 9), reason: 'Dentist' }
      await karim.post(`${hr}/attendance-orders`, late)
    },
  }
}
