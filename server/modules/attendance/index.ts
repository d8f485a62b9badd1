/*
 * Assembles the attendance endpoints and sample data into one app; the two bare imports run for
 * their side effects alone.
 */
import { defineApp } from '../../core/app-module'
import { tellAttendance } from '../people'
import absences from './absences'
import attendances from './attendances'
import delaySlices from './delay-slices'
import { monthsOfAttendance } from './figures'
import holidays from './holidays'
import penalties from './penalties'
import reports from './reports'
import { sample } from './seed'
import './excuses'
import './rule-changes'

// Hands the function over, so people need not import this module.
tellAttendance(monthsOfAttendance)

export default defineApp({
  endpoints: [...attendances, ...penalties, ...absences, ...holidays, ...delaySlices, ...reports],
  sample,
})
