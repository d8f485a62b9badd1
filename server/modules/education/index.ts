/*
 * Joins the endpoints of the education module with its sample data and field names into one app
 * definition.
 */
import { defineApp } from '../../core/app-module'
import attendance from './attendance'
import { sessionClashes } from './clashes'
import './customers'
import groups from './groups'
import inquiries from './inquiries'
import lecturers from './lecturers'
import materials from './materials'
import portal from './portal'
import * as reports from './reports'
import { sample } from './seed'
import sessions from './sessions'
import studentPayments from './student-payments'
import surveys from './surveys'
import { fieldNames } from './texts'

/**
 * Each value exported by reports becomes an endpoint, so a helper exported there would land in
 * this list too.
 */
export default defineApp({
  endpoints: [
    ...groups,
    ...lecturers,
    ...sessions,
    sessionClashes,
    ...materials,
    ...studentPayments,
    ...surveys,
    ...inquiries,
    ...portal,
    ...attendance,
    ...Object.values(reports),
  ],
  sample,
  fieldNames,
})
