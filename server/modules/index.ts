import type { Endpoint } from '../core/endpoint'
import account from './account'
import api from './api'
import activities from './activities'
import approvals from './approvals'
import audits from './audits'
import auth from './auth'
import central from './central'
import common from './common'
import customers from './customers'
import files from './files'
import items from './items'
import locations from './locations'
import printing from './printing'
import realtime from './realtime'
import settings from './settings'
import suppliers from './suppliers'
import team from './team'
import tenancy from './tenancy'
import timers from './timers'

/** Every endpoint of the suite; an app adds its line here. */
export const endpoints: Endpoint[] = [
  ...tenancy,
  ...auth,
  ...account,
  ...settings,
  ...common,
  ...customers,
  ...suppliers,
  ...items,
  ...team,
  ...central,
  ...files,
  ...realtime,
  ...activities,
  ...approvals,
  ...printing,
  ...api,
  ...audits,
  ...locations,
  ...timers,
]
