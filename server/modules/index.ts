import type { Endpoint } from '../core/endpoint'
import account from './account'
import approvals from './approvals'
import auth from './auth'
import central from './central'
import common from './common'
import files from './files'
import realtime from './realtime'
import settings from './settings'
import team from './team'
import tenancy from './tenancy'

/** Every endpoint of the suite; an app adds its line here. */
export const endpoints: Endpoint[] = [
  ...tenancy,
  ...auth,
  ...account,
  ...settings,
  ...common,
  ...team,
  ...central,
  ...files,
  ...realtime,
  ...approvals,
]
