/*
 * Puts the endpoints, the hourly budget reminder and the other parts of the task module together
 * into one app definition. `./handover` and `./notices` are imported without a name because
 * loading them is what registers their handlers; without these two lines nothing here would do so.
 */
import { defineApp } from '../../core/app-module'
import './handover'
import './notices'
import board from './board'
import classes from './classes'
import comments from './comments'
import groups from './groups'
import projects from './projects'
import rates from './rates'
import { dashboard, memberTaskPerformance, taskPerformance, tasksStats } from './reports'
import { sample } from './seed'
import tasks from './tasks'
import { fieldNames } from './texts'
import { remindOfBudgets, stopOlderWork } from './time'

const reports = [dashboard, memberTaskPerformance, taskPerformance, tasksStats]

export default defineApp({
  endpoints: [...projects, ...groups, ...board, ...tasks, ...comments, ...classes, ...rates, ...reports],
  routines: { remind_of_task_budgets: { everyMinutes: 60, run: remindOfBudgets } },
  needs: { timers_of_finished_tasks: stopOlderWork },
  sample,
  fieldNames,
})
