/*
 * Registers the suppliers app with its endpoints, the resource first and the spreadsheet import
 * after it, and its sample data.
 */
import { defineApp } from '../../core/app-module'
import './account'
import importSuppliers from './import'
import { sample } from './seed'
import { supplierResource } from './suppliers'

// What other apps use.
export { findVisibleSupplier } from './access'
export { shortSupplier } from './record'

export default defineApp({ endpoints: [...supplierResource, importSuppliers], sample })
