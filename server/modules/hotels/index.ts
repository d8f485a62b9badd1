/*
 * Gathers the endpoints of hotels, rooms, rates, stays, packages and reports into one app, along
 * with its sample data and field names.
 */
import { defineApp } from '../../core/app-module'
import { availability } from './availability'
import { agreeOnOlder } from './charged'
import { importHotels, importRooms } from './import'
import { hotelResource } from './hotels'
import { packageEndpoints } from './packages'
import { rateEndpoints } from './rates'
import * as reports from './reports'
import { duplicateRoom, roomResource } from './rooms'
import { sample } from './seed'
import { stayEndpoints } from './stays'
import supplierRates from './supplier-rates'
import { fieldNames } from './texts'

/**
 * Every export of the reports module becomes an endpoint here, so a helper exported from it would
 * be registered too.
 */
export default defineApp({
  endpoints: [
    ...hotelResource,
    ...roomResource,
    duplicateRoom,
    importHotels,
    importRooms,
    availability,
    ...rateEndpoints,
    ...stayEndpoints,
    ...packageEndpoints,
    ...supplierRates,
    ...Object.values(reports),
  ],
  needs: { agreed_package_prices: agreeOnOlder },
  sample,
  fieldNames,
})
