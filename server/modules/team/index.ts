/*
 * Joins the team module to the application: it provides the member filters to the core's
 * `visibility` and gathers the endpoints of the neighbouring modules into one app, together with
 * the sample data and a task for older sessions.
 */
import { visibility } from '../../core/access'
import { defineApp } from '../../core/app-module'
import { asksForTeam, byAskedMembers, byChosenMembers, byLedMembers, withinFilters } from './access'
import appointments from './appointments'
import comments from './comments'
import handover from './handover'
import memberImport from './member-import'
import notes from './notes'
import permissionSets from './permission-sets'
import { sample } from './seed'
import staff, { endOlderSessions } from './staff'
import teams from './teams'
import whatsapp from './whatsapp'

visibility.provide({ byLedMembers, withinFilters, asksForTeam, byChosenMembers, byAskedMembers })

/**
 * Every list here is spread, so each of these default exports has to be iterable, even where it
 * describes a single resource.
 */
const endpoints = [
  ...memberImport,
  ...staff,
  ...handover,
  ...teams,
  ...permissionSets,
  ...notes,
  ...comments,
  ...appointments,
  ...whatsapp,
]

export default defineApp({ endpoints, sample, needs: { sessions_of_disabled: endOlderSessions } })
