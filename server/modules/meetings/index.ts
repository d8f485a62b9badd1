/*
 * Joins the staff, portal and booking endpoints into one app with sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import booking from './booking'
import customerMeetings from './customer-meetings'
import portal from './portal'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...customerMeetings, ...portal, ...booking], sample, fieldNames })
