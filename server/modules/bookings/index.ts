/*
 * Joins the endpoints of catalog, properties, places, reservations and the report into one app
 * definition, together with its sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import { catalogEndpoints } from './catalog'
import { entityEndpoints } from './entities'
import { propertyResource } from './properties'
import { overview } from './reports'
import { reservationEndpoints } from './reservations'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({
  endpoints: [...catalogEndpoints, ...propertyResource, ...entityEndpoints, ...reservationEndpoints, overview],
  sample,
  fieldNames,
})
