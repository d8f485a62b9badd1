/*
 * Joins the endpoints of the shop's parts, its sample data and its field names into one app
 * definition.
 */
import { defineApp } from '../../core/app-module'
import catalog from './catalog'
import coupons from './coupons'
import orders from './orders'
import products from './products'
import { overview } from './reports'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...catalog, ...products, ...coupons, ...orders, overview], sample, fieldNames })
