/*
 * Registers the endpoints of jobs and applications as one app, with sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import applications from './applications'
import jobs from './jobs'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...jobs, ...applications], sample, fieldNames })
