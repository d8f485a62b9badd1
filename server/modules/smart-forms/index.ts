/*
 * Gathers the endpoints for forms, submissions, visitors and reports into one app, together with
 * its sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import { formResource } from './forms'
import open from './public'
import { formSummary, overview } from './reports'
import { sample } from './seed'
import submissions from './submissions'
import { fieldNames } from './texts'

export default defineApp({
  endpoints: [...formResource, ...submissions, ...open, overview, formSummary],
  sample,
  fieldNames,
})
