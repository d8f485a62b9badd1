import { defineApp } from '../../core/app-module'
import { dashboard } from './dashboard'

/** The CRM's reports that read the facts of several apps. Each folder is a group of the menu. */
// prettier-ignore
const endpoints = [
  dashboard,
]

export default defineApp({ endpoints })
