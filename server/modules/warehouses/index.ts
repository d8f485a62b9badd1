/*
 * Puts the warehouse app together from the endpoints of its parts, and passes on the functions
 * that other modules may call without knowing the files behind them.
 */
import arabic from '../../../client/locales/ar/wsm.json'
import english from '../../../client/locales/en/wsm.json'
import { defineApp } from '../../core/app-module'
import importOpeningStock from './import'
import * as historyReports from './reports/history'
import * as stockReports from './reports/stock'
import requests, { reopenRequests } from './requests'
import { sample } from './seed'
import shelves from './shelves'
import transactions from './transactions'
import warehouses from './warehouses'

export { mustWorkIn, usualWarehouse } from './access'
export { tellWarehouse } from './notices'
export { defineBilledNotes, shortWarehouse } from './record'
export { makeNote, transactionsPath } from './transactions'

/**
 * Every export of the two report files becomes an endpoint, so nothing else may be exported there.
 * If both used the same export name, only the one from `historyReports` would remain. Field names
 * are given in English first, then in Arabic.
 */
export default defineApp({
  endpoints: [
    ...warehouses,
    ...shelves,
    ...transactions,
    importOpeningStock,
    ...requests,
    ...Object.values({ ...stockReports, ...historyReports }),
  ],
  needs: { 'requests without transfer': reopenRequests },
  sample,
  fieldNames: {
    warehouse_id: ['Warehouse', 'المخزن'],
    from_warehouse_id: ['From Warehouse', 'من المخزن'],
    to_warehouse_id: ['To Warehouse', 'إلى المخزن'],
    target_id: ['Party', 'الجهة'],
    related_id: ['Related Note', 'الإذن المرتبط'],
    serial_numbers: [english.serial_numbers, arabic.serial_numbers],
    section: [english.section, arabic.section],
    transaction_display_id: ['Transaction ID', 'رقم الحركة'],
    custom_cost: ['Cost', 'التكلفة'],
    transaction_date: ['Date', 'التاريخ'],
  },
})
