import type { AppModule } from '@/core/router/app-module'
import { administration } from './administration'
import { ams } from './ams'
import { api } from './api'
import { common } from './common'
import { crm } from './crm'
import { quotations } from './crm/quotations'
import { customers } from './customers'
import { expenses } from './expenses'
import { ems } from './ems'
import { ga } from './ga'
import { gf } from './gf'
import { invoices } from './invoices'
import { items } from './items'
import { appointments, customerPortal } from './meetings'
import { messages } from './messages'
import { pms } from './pms'
import { printing } from './printing'
import { sales } from './sales'
import { settings } from './settings'
import { socialMedia } from './social-media'
import { suppliers } from './suppliers'
import { team } from './team'
import { wsm } from './wsm'

/** Every app of the suite, in the order of the menus. */
export const apps: AppModule[] = [
  crm,
  expenses,
  quotations,
  invoices,
  pms,
  wsm,
  gf,
  ga,
  ams,
  ems,
  socialMedia,
  common,
  customers,
  customerPortal,
  appointments,
  messages,
  items,
  suppliers,
  sales,
  printing,
  team,
  settings,
  administration,
  api,
]
