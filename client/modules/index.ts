import type { AppModule } from '@/core/router/app-module'
import { accounting } from './accounting'
import { administration } from './administration'
import { afterSale } from './after-sale'
import { api } from './api'
import { assets } from './assets'
import { bookings } from './bookings'
import { campaigns } from './campaigns'
import { common } from './common'
import { crm } from './crm'
import { quotations } from './crm/quotations'
import { customers } from './customers'
import { education } from './education'
import { expenses } from './expenses'
import { finances } from './finances'
import { helpDesk } from './help-desk'
import { hotels } from './hotels'
import { hr } from './hr'
import { invoices } from './invoices'
import { items } from './items'
import { marketplace } from './marketplace'
import { appointments, customerPortal } from './meetings'
import { messages } from './messages'
import { orderTracks } from './order-tracks'
import { planner } from './planner'
import { printing } from './printing'
import { production, quality } from './production'
import { purchases } from './purchases'
import { realEstates } from './real-estates'
import { sales } from './sales'
import { settings } from './settings'
import { smartForms } from './smart-forms'
import { socialMedia } from './social-media'
import { suppliers } from './suppliers'
import { tasks } from './tasks'
import { team } from './team'
import { till } from './till'
import { warehouses } from './warehouses'
import { website } from './website'

/** Every app of the suite, in the order of the menus. */
export const apps: AppModule[] = [
  crm,
  expenses,
  quotations,
  hotels,
  helpDesk,
  invoices,
  till,
  purchases,
  warehouses,
  production,
  quality,
  finances,
  accounting,
  assets,
  hr,
  afterSale,
  orderTracks,
  marketplace,
  realEstates,
  bookings,
  education,
  tasks,
  planner,
  smartForms,
  website,
  campaigns,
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
