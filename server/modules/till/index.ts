/*
 * Puts the till together as one app from its endpoints, sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import orders from './orders'
import { overview } from './reports'
import { sample } from './seed'
import sessions from './sessions'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...sessions, ...orders, overview], sample, fieldNames })
