import { defineApp } from '../../core/app-module'

/** The CRM's reports that read the facts of several apps. Each folder is a group of the menu. */
// prettier-ignore
const endpoints = [
]

export default defineApp({ endpoints })
