import type { AppKey, PermissionKey } from './apps'
import { namedRecordGroups } from './customers'

/**
 * Who may change a list that others' records refer to, such as tags: whoever may change those records. He has one of these
 * rights, or works in one of these apps, whose records need none.
 */
export interface Carriers {
  can: readonly PermissionKey[]
  orIn?: readonly AppKey[]
}

const selling = ['common_sales_orders_create', 'common_sales_orders_update'] as const
const buying = [
  'pms_invoices_create',
  'pms_invoices_update',
  'pms_purchase_orders_create',
  'pms_purchase_orders_update',
] as const
const stocking = [
  'wsm_modify_warehouses',
  'wsm_modify_opening_stock_transactions',
  'wsm_modify_receiving_note_transactions',
  'wsm_modify_delivery_note_transactions',
] as const
const customers = ['common_create_customers', 'common_update_customers'] as const
const leads = ['crm_leads_update', 'crm_leads_update_all'] as const

export const carriers = {
  tags: { can: [...customers, ...leads] },
  areas: { can: [...customers, ...leads, ...buying] },
  items: {
    can: [
      ...selling,
      ...buying,
      ...stocking,
      'pos_update_orders',
      'ecom_modify_products',
      'prod_create_boms',
      'prod_update_boms',
      'opsi_update_items_all',
      'afs_modify_resources',
      'lms_modify_groups',
      'lms_modify_groups_all',
      'crm_manage_targets',
      'admin',
    ],
    orIn: ['invoices', 'quotations', 'crm'],
  },
  suppliers: { can: [...buying, 'common_delete_all_suppliers'] },
  shipping_companies: { can: ['common_order_tracks_create', 'common_order_tracks_update'] },
  meeting_rooms: { can: ['common_meetings_create', 'crm_calls_delete_all', 'admin'] },
  /** What customers have bought to be used up in sessions. */
  sessions: { can: [...selling, ...customers] },
  expense_categories: { can: ['common_expenses_create'] },
  ticket_classes: { can: ['hd_create_tickets', 'hd_update_tickets'] },
  /** Hotels, their rooms and what these cost. */
  hotels: { can: ['hms_approves_room_reservations'] },
  quotation_parts: { can: ['admin'], orIn: ['quotations', 'crm'] },
} satisfies Record<string, Carriers>

const assets = ['ams_assets_create', 'ams_assets_update', 'ams_assets_update_all'] as const
const tracks = ['common_order_tracks_create', 'common_order_tracks_update', 'common_order_tracks_update_all'] as const
const inquiries = ['afs_modify_resources', 'afs_inquiries_modify', 'afs_modify_inquiries_all'] as const

/** The entries of pickers, by the beginning of their group's name. */
const ofGroups: [start: string, of: Carriers][] = [
  ...Object.values(namedRecordGroups).map((group): [string, Carriers] => [group, { can: [...customers, ...leads] }]),
  ['sales_order', { can: selling }],
  ['order_track', { can: tracks }],
  ['item', carriers.items],
  ['asset', { can: assets }],
  ['afs_inquiry', { can: inquiries }],
  ['customer_quotation', carriers.quotation_parts],
  ['real_estates-item', { can: ['real_estates_project_items_modify'] }],
  ['hms_reservation', { can: carriers.hotels.can, orIn: ['hms'] }],
]

export const carriersOfGroup = (group: unknown): Carriers =>
  ofGroups.find(([start]) => String(group).startsWith(start))?.[1] ?? { can: ['admin'] }
