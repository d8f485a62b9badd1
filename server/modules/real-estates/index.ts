/*
 * Puts together the app for projects and units and passes on helpers for other apps; orders is
 * imported only for what it does on loading.
 */
import { defineApp } from '../../core/app-module'
import importUnits from './import'
import './orders'
import projects from './projects'
import { sample } from './seed'
import { fieldNames } from './texts'
import units from './units'

// What apps further up use of projects and units.
export { bookingsOfUnits, oneDay, ordersOfUnits, refuseTaken, standingUnits } from './left'
export { shortProject, shortUnit } from './record'

export default defineApp({ endpoints: [...units, importUnits, ...projects], sample, fieldNames })
