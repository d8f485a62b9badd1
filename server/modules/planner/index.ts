/*
 * Joins the endpoints of items and meetings with sample and field names.
 */
import { defineApp } from '../../core/app-module'
import items from './items'
import meetings from './meetings'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...items, ...meetings], sample, fieldNames })
