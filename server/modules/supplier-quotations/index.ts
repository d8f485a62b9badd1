/*
 * Joins the quotation endpoints and their sample data into one app.
 */
import { defineApp } from '../../core/app-module'
import { supplierQuotationResource } from './quotations'
import { sample } from './seed'

export default defineApp({ endpoints: [...supplierQuotationResource], sample })
