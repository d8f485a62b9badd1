import { defineApp } from '../../core/app-module'
import invoices from './invoices'
import orders from './orders'
import requests from './requests'
import returns from './returns'
import { fieldNames } from './texts'

export default defineApp({ endpoints: [...requests, ...orders, ...invoices, ...returns], fieldNames })
