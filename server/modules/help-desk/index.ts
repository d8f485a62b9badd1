/*
 * Hands the core one app definition for the help desk: staff and portal endpoints, a routine that
 * archives quiet tickets every 60 minutes, seeding and field names.
 */
import { defineApp } from '../../core/app-module'
import classes from './classes'
import messages, { archiveQuietTickets } from './messages'
import { memberStatistics, ticketsOverview } from './reports'
import { needs, sample } from './seed'
import { fieldNames } from './texts'
import tickets from './tickets'

export default defineApp({
  endpoints: [...tickets, ...messages, ...classes, ticketsOverview, memberStatistics],
  routines: { archive_quiet_tickets: { everyMinutes: 60, run: archiveQuietTickets } },
  needs,
  sample,
  fieldNames,
})
