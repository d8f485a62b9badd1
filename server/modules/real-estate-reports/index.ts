/*
 * Gathers the three unit reports and their sample data into one app.
 */
import { defineApp } from '../../core/app-module'
import { itemProjectStats, itemStatistics, memberCallItemStats } from './reports'
import { sample } from './seed'

export default defineApp({ endpoints: [itemStatistics, itemProjectStats, memberCallItemStats], sample })
