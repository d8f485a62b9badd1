/*
 * Joins the endpoints, sample data and field labels of call logs into one app.
 */
import { defineApp } from '../../core/app-module'
import endpoints from './logs'
import { sample } from './seed'

export type { CrmCallLog } from './logs'

export default defineApp({ endpoints, sample, fieldNames: { link_call_log_id: ['Call Log', 'سجل المكالمة'] } })
