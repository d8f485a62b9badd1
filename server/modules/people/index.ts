/*
 * Puts the HR app together: the endpoint lists of its modules are joined into one array, which
 * goes to `defineApp` with the sample data, the field names and the conversion of older salaries.
 * The re-exports let other modules take HR helpers from this one place.
 */
import { defineApp } from '../../core/app-module'
import { employeeOf } from '../team/employee'
import { fillOlderSalaries } from './older-salaries'
import attendanceOrders from './attendance-orders'
import contracts from './contracts'
import custodies from './custodies'
import employees, { ownEmployee } from './employees'
import employeeImport from './import'
import loanOrders from './loan-orders'
import organization from './organization'
import penalties from './penalties'
import salaries from './salaries'
import salaryItems from './salary-items'
import shifts from './shifts'
import { sample } from './seed'
import { fieldNames } from './texts'

export { mayChangePay, shortEmployee } from './employees'
export { daysOfMonth, tellAttendance, type EmployeeMonth, type MonthOfAttendance } from './months'
export { executes, orderKind } from './orders'
export { changedWith, hrPath, shortDepartment } from './organization'
export { isHimself, ownEmployees } from './own'
export { shiftRecord, type ShiftRow } from './shifts'
export { texts } from './texts'

// Runs as a side effect of loading this module, so `employeeOf` has its provider only once this
// module has been imported.
employeeOf.provide(ownEmployee)

/**
 * `employeeImport` is a single endpoint; the others are lists and are spread.
 */
const endpoints = [
  ...employees,
  employeeImport,
  ...organization,
  ...shifts,
  ...salaryItems,
  ...salaries,
  ...penalties,
  ...attendanceOrders,
  ...loanOrders,
  ...contracts,
  ...custodies,
]

export default defineApp({ endpoints, needs: { worth_of_paid_months: fillOlderSalaries }, sample, fieldNames })
