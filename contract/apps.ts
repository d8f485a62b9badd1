/** A list of rights is a chain: each needs the ones before it. */
type PermissionChain = readonly string[]

/**
 * A titled block of rights inside one app. The title and `display_apps` are there for whoever
 * shows the group; the functions below that collect rights read `keys` alone. A right in a group
 * with `display_apps` is therefore still part of `PermissionKey` and `allPermissionKeys`, even for
 * tenants that can't use the group.
 */
export interface AppPermissionGroup {
  /**
   * Not unique. `shared.other` occurs in many apps, and `wsm.warehouses` in both `Common` and
   * `WSM` with different rights, so a group can be told apart only together with its app.
   */
  name: string
  /** Only tenants with one of these apps can use the group. */
  display_apps?: readonly string[]
  /**
   * A plain string is a right that stands alone, and a nested array is a chain, so the brackets
   * carry meaning. `Expenses` nests `crmReports` as one element, which makes its second right
   * depend on the first. `RealEstates` spreads the same constant, which makes them two independent
   * rights. Inside a chain the order counts: a new right goes after those it needs. Chains can't
   * be nested deeper, because collecting the keys flattens a single level.
   */
  keys: readonly (string | PermissionChain)[]
}

/**
 * An app can list a right directly, without a group, as `Ga` and `Web` do, or mix both forms, as
 * `Quotations` does. Code that walks `permissions` has to check for a string before it reads
 * `keys`.
 */
export type PermissionItem = string | AppPermissionGroup

/**
 * The defaults make a bare `AppEntry` the wide type that fits every app, for functions that take
 * any entry and for the check at the end of the registry. The two type parameters let a single
 * entry keep its exact key and rights as literals, from which `AppKey` and `PermissionKey` are
 * derived.
 */
export interface AppEntry<
  Key extends string = string,
  Permissions extends readonly PermissionItem[] = readonly PermissionItem[],
> {
  /**
   * This is the value to compare with, not the property name in the registry: the entry `GF` has
   * the key `general-finances`. `display_apps` holds these keys too, but as plain strings, so the
   * compiler doesn't notice a misspelt one. Some keys are written with hyphens and others with
   * underscores, and the spelling has to be kept exactly.
   */
  key: Key
  /**
   * Given separately because it can't be derived from the key: `wsm` has `wsm.app_name`, while
   * `pms` has `apps.pms`.
   */
  name: string
  /** Whether the app's section is open in the editor for rights. */
  active: boolean
  /**
   * Can be empty, as for `Quality` and `Appointments`. Such an app adds nothing to `PermissionKey`
   * or `allPermissionKeys`, but its key still counts in `AppKey` and in the lookup by path.
   */
  permissions: Permissions
  /**
   * In the registry only `CRM` has this. The helper `app` has no parameter for it, so that entry
   * spreads the helper's result and adds the field. The values are not rights and don't end up in
   * `PermissionKey`.
   */
  plugins?: Record<string, string>
}

/**
 * Builds an entry without losing its literal types. `const Permissions` makes the compiler infer
 * the argument as a readonly tuple of exact strings, so the calls below need no `as const`.
 * Without it, the rights would widen to `string`, and `PermissionKey` would accept any text. The
 * constraint has to stay `readonly` for this to work. Each entry starts with its section closed.
 */
const app = <Key extends string, const Permissions extends readonly PermissionItem[]>(
  key: Key,
  name: string,
  permissions: Permissions,
): AppEntry<Key, Permissions> => ({ key, name, active: false, permissions })

/**
 * Several apps show CRM reports, which need the CRM's rights. In a company without the CRM, these rights are given with
 * the app itself.
 */
const crmReports = ['crm_view_reports', 'crm_view_others_reports'] as const

/**
 * The rights for wallets belong to "Treasury & Banks". In a company without that app, they are given with the shared
 * resources.
 */
const walletRights = {
  treasuries: [
    'common_view_treasuries',
    'common_create_treasuries',
    'common_update_treasuries',
    'common_delete_treasuries',
  ],
  bankAccounts: [
    'common_view_bank_accounts',
    'common_create_bank_accounts',
    'common_update_bank_accounts',
    'common_delete_bank_accounts',
  ],
} as const

/** Members of these apps can find the page with the wallets. */
export const walletApps = ['pms', 'general-finances', 'invoices'] as const

/**
 * The single source for apps and rights: the types `AppKey` and `PermissionKey`, the list of all
 * rights and the lookup by path all follow from it, so a new entry here reaches them without
 * further changes. `satisfies` checks the shape of each entry but keeps the literal types, which
 * an annotation with `Record<string, AppEntry>` would erase. The same right may stand under
 * several apps, as `crm_view_reports` does under `CRM`, `Quotations` and `LMS`. `ownerOfRight`
 * then tells which of them it belongs to.
 */
export const appRegistry = {
  Common: app('common', 'apps.common', [
    {
      name: 'team.members',
      keys: [
        [
          'team_view_other_members',
          'team_create_other_members',
          'team_update_other_members',
          'team_delete_other_members',
        ],
        'team_create_members',
      ],
    },
    { name: 'team.teams', keys: [['team_view_teams', 'team_create_teams', 'team_update_teams', 'team_delete_teams']] },
    { name: 'team.permission_sets', keys: ['team_update_permission_sets', 'team_delete_permission_sets'] },
    {
      name: 'shared.customers',
      keys: [
        'common_create_customers',
        'common_update_customers',
        'common_export_customers',
        'common_modify_customer_fields',
        'hd_delete_customer_branches',
        'hd_delete_customer_categories',
      ],
    },
    {
      name: 'shared.supplier',
      keys: ['common_export_suppliers', 'common_delete_suppliers', 'common_delete_all_suppliers'],
    },
    {
      name: 'shared.sales_orders',
      keys: [
        [
          'common_sales_orders_view',
          'common_sales_orders_create',
          'common_sales_orders_update',
          'common_sales_orders_delete',
        ],
        'common_sales_orders_create_all',
        'common_sales_costs_view',
        'common_sales_costs_create',
        'common_sales_offers_create',
        'common_strict_item_pricing',
        'common_sop_confirmation',
      ],
    },
    { name: 'shared.expenses', display_apps: ['expenses'], keys: ['common_expenses_create'] },
    { name: 'shared.meetings', display_apps: ['opsi'], keys: ['common_meetings_create'] },
    {
      name: 'shared.resources',
      keys: [
        'common_modify_currency_exchange_rates',
        'common_create_filters',
        'crm_delete_templates',
        'crm_manage_targets',
      ],
    },
    { name: 'shared.treasuries', display_apps: walletApps, keys: [walletRights.treasuries] },
    { name: 'shared.bank_accounts', display_apps: walletApps, keys: [walletRights.bankAccounts] },
    {
      name: 'wsm.warehouses',
      display_apps: ['pms', 'invoices', 'crm', 'afs', 'pos', 'prod'],
      keys: ['wsm_modify_warehouses'],
    },
    { name: 'shared.control', keys: ['admin', 'superAdmin', 'common_access_security_settings'] },
  ]),

  CRM: {
    ...app('crm', 'crm.app_name', [
      {
        name: 'crm.calls',
        keys: ['crm_calls_view_all', 'crm_view_call_sales_all', 'crm_crm_calls_delete', 'crm_calls_delete_all'],
      },
      {
        name: 'crm.leads',
        keys: [
          'crm_leads_update',
          'crm_leads_update_all',
          'crm_leads_delete',
          'crm_leads_delete_all',
          'crm_leads_link_leads',
        ],
      },
      { name: 'crm.targets', keys: ['crm_manage_targets'] },
      { name: 'crm.action_plans', keys: ['crm_delete_action_plans', 'crm_delete_action_plans_all'] },
      {
        name: 'crm.quotations',
        keys: ['crm_quotation_stage_pricing', 'crm_quotation_stage_approve', 'crm_delete_supplier_quotations'],
      },
      { name: 'crm.contracts', keys: ['crm_delete_contracts', 'crm_delete_templates'] },
      { name: 'crm.projects', keys: ['crm_delete_projects'] },
      { name: 'crm.complaints', keys: ['crm_delete_complaints', 'crm_delete_complaints_all'] },
      {
        name: 'shared.other',
        keys: [[...crmReports, 'crm_view_others_dated_timeline'], 'crm_delete_campaigns'],
      },
    ]),
    plugins: { Invoices: 'crm_invoices' },
  },

  Quotations: app('quotations', 'apps.quotations', [
    'quotations_quotation_stage_pricing',
    'quotations_quotation_stage_approve',
    { name: 'shared.other', keys: [crmReports, 'crm_delete_supplier_quotations'] },
  ]),

  Expenses: app('expenses', 'apps.expenses', [{ name: 'shared.other', keys: [crmReports] }]),

  Invoices: app('invoices', 'apps.invoices', [
    { name: 'shared.other', keys: ['invoices_view_reports', 'invoices_view_others_reports'] },
  ]),

  WSM: app('wsm', 'wsm.app_name', [
    { name: 'wsm.warehouses', keys: ['wsm_modify_warehouses', 'wsm_view_warehouses_items'] },
    {
      name: 'shared.transactions',
      keys: [
        'wsm_modify_opening_stock_transactions',
        'wsm_modify_transfer_note_transactions',
        'wsm_modify_delivery_note_transactions',
        'wsm_modify_refund_note_transactions',
        'wsm_modify_receiving_note_transactions',
        'wsm_modify_return_note_transactions',
        'wsm_view_transactions_costs',
      ],
    },
    { name: 'shared.other', keys: ['wsm_view_reports'] },
  ]),

  Pms: app('pms', 'apps.pms', [
    { name: 'pms.invoices', keys: ['pms_invoices_view', 'pms_invoices_create', 'pms_invoices_update'] },
    {
      name: 'pms.bounce_invoices',
      keys: ['pms_bounce_invoices_view', 'pms_bounce_invoices_create', 'pms_bounce_invoices_update'],
    },
    {
      name: 'pms.purchase_orders',
      keys: ['pms_purchase_orders_view', 'pms_purchase_orders_create', 'pms_purchase_orders_update'],
    },
    { name: 'pms.supplier_payments', keys: ['pms_supplier_payments_view'] },
    {
      name: 'pms.purchase_requests',
      keys: ['pms_view_requests', 'pms_create_requests', 'pms_update_requests', 'pms_delete_requests'],
    },
    { name: 'shared.other', keys: ['pms_view_reports', 'pms_view_others_reports'] },
  ]),

  GF: app('general-finances', 'gf.app_name', [
    { name: 'gf.payments', keys: [['gf_view_payments', 'gf_modify_payments']] },
    { name: 'gf.revenues', keys: [['gf_view_revenues', 'gf_modify_revenues']] },
    { name: 'gf.expenses', keys: [['gf_view_expenses', 'gf_modify_expenses']] },
    { name: 'shared.treasuries', keys: [walletRights.treasuries] },
    { name: 'shared.bank_accounts', keys: [walletRights.bankAccounts] },
    { name: 'shared.other', keys: ['gf_modify_categories', 'gf_view_reports'] },
  ]),

  Ga: app('ga', 'ga.app_name', [
    'ga_modify_accounts_tree',
    'ga_modify_cost_centers',
    'ga_view_reports',
    'gf_view_reports',
  ]),

  HR: app('human-resources', 'hr.app_name', [
    { name: 'hr.employees', keys: ['hr_view_employees', 'hr_view_departments', 'hr_view_employee_custodies'] },
    {
      name: 'hr.attendance',
      keys: [
        'hr_checkin_employee_attendance',
        'hr_view_employees_attendance_penalties',
        'hr_view_attendance_shifts',
        'hr_view_delay_slices',
        'hr_view_penalty_types',
        'hr_view_absences',
        'hr_execute_absences',
      ],
    },
    {
      name: 'hr.orders',
      keys: [
        ['hr_view_attendance_orders', 'hr_create_attendance_orders_all', 'hr_delete_attendance_orders'],
        ['hr_view_loan_orders', 'hr_create_loan_orders_all', 'hr_delete_loan_orders'],
      ],
    },
    {
      name: 'hr.salaries',
      keys: [
        'hr_view_employee_salaries',
        'hr_update_employee_salaries',
        'hr_view_salary_penalties',
        'hr_view_salary_tax_groups',
      ],
    },
    {
      name: 'hr.contracts',
      keys: [
        'hr_view_contracts',
        'hr_delete_contracts',
        'hr_modify_contract_fields',
        ['hr_view_contract_templates', 'hr_delete_templates'],
      ],
    },
    { name: 'hr.jobs', keys: ['hr_view_jobs', 'hr_view_job_applications', 'hr_modify_job_titles'] },
    { name: 'hr.ratings', keys: ['hr_modify_rating_orders', 'hr_modify_employee_performance'] },
    { name: 'shared.other', keys: [['hr_view_reports', 'hr_view_others_reports']] },
  ]),

  AFS: app('afs', 'afs.app_name', [
    { name: 'afs.service_contracts', keys: [['afs_contracts_view', 'afs_contracts_modify', 'afs_contracts_view_all']] },
    {
      name: 'afs.services',
      keys: [
        ['afs_services_view', 'afs_services_modify'],
        'afs_services_repairs',
        'afs_services_repairs_completion',
        'afs_services_repairs_assign',
        'afs_services_repair_spare_items_confirm',
      ],
    },
    { name: 'afs.inquiries', keys: [['afs_inquiries_view', 'afs_inquiries_modify', 'afs_modify_inquiries_all']] },
    { name: 'shared.other', keys: ['afs_modify_resources', ['afs_view_reports', 'afs_view_others_reports']] },
  ]),

  TM: app('task-management', 'tm.app_name', [
    { name: 'tm.projects', keys: [['tm_view_projects', 'tm_modify_projects']] },
    { name: 'tm.tasks', keys: [['tm_view_task_groups', 'tm_modify_task_groups'], 'tm_modify_tasks'] },
    { name: 'tm.members_info', keys: [['tm_view_members_info', 'tm_modify_members_info']] },
    { name: 'shared.resources', keys: [['tm_view_resources', 'tm_modify_resources']] },
    { name: 'shared.other', keys: [['tm_view_reports', 'tm_view_others_reports']] },
  ]),

  LMS: app('lms', 'lms.app_name', [
    { name: 'lms.study_groups', keys: [['lms_view_groups', 'lms_modify_groups', 'lms_modify_groups_all']] },
    {
      name: 'lms.sessions',
      keys: [
        ['lms_view_sessions', 'lms_modify_sessions', 'lms_modify_sessions_all'],
        ['lms_view_session_articles', 'lms_modify_session_articles', 'lms_modify_session_articles_all'],
        ['lms_view_lecturers', 'lms_modify_lecturers'],
      ],
    },
    {
      name: 'lms.session_rooms',
      keys: ['lms_create_session_rooms', 'lms_update_session_rooms', 'lms_delete_session_rooms'],
    },
    {
      name: 'lms.students',
      keys: [
        ['lms_view_student_payments', 'lms_modify_student_payments', 'lms_modify_student_payments_all'],
        ['lms_view_student_surveys', 'lms_modify_student_surveys', 'lms_modify_surveys_all'],
        ['lms_view_inquiries', 'lms_modify_inquiries', 'lms_modify_inquiries_comments'],
      ],
    },
    { name: 'shared.other', keys: [['lms_view_reports', 'lms_view_others_reports'], 'crm_view_reports'] },
  ]),

  RealEstates: app('real_estates', 'real_estates.app_name', [
    { name: 'real_estates.projects', keys: [['real_estates_projects_view', 'real_estates_projects_modify']] },
    {
      name: 'real_estates.items',
      keys: [
        [
          'real_estates_project_items_view',
          'real_estates_project_items_modify',
          'real_estates_project_items_modify_contact_info',
        ],
        'real_estates_modify_item_fields',
      ],
    },
    { name: 'shared.other', keys: ['real_estates_view_reports', ...crmReports] },
  ]),

  Web: app('web', 'web.app_name', ['web_customize_website']),

  ECommerce: app('ecom', 'ecom.app_name', [
    { name: 'ecom.products', keys: [['ecom_view_products', 'ecom_modify_products']] },
    {
      name: 'ecom.catalog',
      keys: [
        ['ecom_view_brands', 'ecom_modify_brands'],
        ['ecom_view_categories', 'ecom_modify_categories'],
        ['ecom_view_slides', 'ecom_modify_slides'],
      ],
    },
    { name: 'ecom.orders', keys: [['ecom_view_orders', 'ecom_modify_orders']] },
    {
      name: 'ecom.coupons',
      keys: [['ecom_view_coupons', 'ecom_create_coupons', 'ecom_update_coupons', 'ecom_delete_coupons']],
    },
    { name: 'shared.other', keys: ['ecom_view_reports'] },
  ]),

  Hms: app('hms', 'hms.app_name', [
    { name: 'hms.reservations', keys: ['hms_approves_room_reservations'] },
    { name: 'shared.other', keys: [['hms_view_reports', 'hms_view_profit_reports'], crmReports] },
  ]),

  Ot: app('ot', 'apps.ot', [
    {
      name: 'shared.order_tracks',
      keys: [
        [
          'common_order_tracks_view',
          'common_order_tracks_view_all',
          'common_order_tracks_create',
          'common_order_tracks_update',
          'common_order_tracks_update_all',
          'common_order_tracks_delete',
          'common_order_tracks_delete_all',
        ],
        'common_order_track_delete',
        'common_order_track_modify_booked_step',
        'common_order_track_modify_preparing_started_step',
        'common_order_track_modify_requested_shipping_step',
        'common_order_track_modify_shipping_started_step',
        'common_order_track_modify_client_received_step',
        'common_order_track_modify_shipper_paid_step',
      ],
    },
    { name: 'shared.other', keys: [['ot_view_reports', 'ot_view_others_reports'], 'crm_view_reports'] },
  ]),

  Hd: app('hd', 'apps.hd', [
    { name: 'hd.tickets', keys: [['hd_view_tickets', 'hd_create_tickets', 'hd_update_tickets', 'hd_delete_tickets']] },
    { name: 'shared.resources', keys: ['hd_delete_labels', 'hd_delete_categories'] },
    { name: 'shared.other', keys: [['hd_view_reports', 'hd_view_others_reports']] },
  ]),

  Ems: app('ems', 'apps.ems', [
    {
      name: 'ems.campaigns',
      keys: [
        [
          'ems_view_campaigns',
          'ems_view_campaigns_all',
          'ems_create_campaigns',
          'ems_update_campaigns',
          'ems_update_campaigns_all',
          'ems_delete_campaigns',
          'ems_delete_campaigns_all',
        ],
      ],
    },
  ]),

  Pbs: app('pbs', 'pbs.app_name', [
    { name: 'pbs.properties', keys: ['pbs_properties_create', 'pbs_properties_update', 'pbs_properties_delete'] },
    {
      name: 'pbs.entities',
      keys: ['pbs_entities_view', 'pbs_entities_create', 'pbs_entities_update', 'pbs_entities_delete'],
    },
    {
      name: 'pbs.reservations',
      keys: [
        'pbs_reservations_view',
        'pbs_reservations_create',
        'pbs_reservations_update',
        'pbs_reservations_delete',
        'pbs_export_reservations',
      ],
    },
    {
      name: 'pbs.timed_events',
      keys: ['pbs_timed_events_create', 'pbs_timed_events_update', 'pbs_timed_events_delete'],
    },
    { name: 'shared.other', keys: ['pbs_view_reports'] },
  ]),

  Sfs: app('sfs', 'apps.sfs', [
    {
      name: 'sfs.forms',
      keys: [
        [
          'sfs_view_forms',
          'sfs_view_forms_all',
          'sfs_create_forms',
          'sfs_update_forms',
          'sfs_update_forms_all',
          'sfs_delete_forms',
          'sfs_delete_forms_all',
        ],
      ],
    },
    {
      name: 'sfs.submissions',
      keys: [
        ['sfs_view_submissions', 'sfs_view_submissions_all', 'sfs_delete_submissions', 'sfs_delete_submissions_all'],
      ],
    },
    { name: 'shared.other', keys: [['sfs_view_reports', 'sfs_view_others_reports']] },
  ]),

  Pos: app('pos', 'pos.app_name', [
    {
      name: 'pos.operator',
      keys: ['pos_access_operator', 'pos_access_kds', 'pos_access_dms', 'pos_view_sessions_all'],
    },
    { name: 'pos.orders', keys: [['pos_view_orders', 'pos_create_orders', 'pos_update_orders', 'pos_delete_orders']] },
    { name: 'shared.other', keys: ['pos_view_reports'] },
  ]),

  Prod: app('prod', 'prod.app_name', [
    {
      name: 'prod.boms',
      keys: [['prod_view_boms', 'prod_create_boms', 'prod_update_boms', 'prod_delete_boms', 'prod_modify_locked_boms']],
    },
    { name: 'prod.lines', keys: [['prod_view_lines', 'prod_create_lines', 'prod_update_lines', 'prod_delete_lines']] },
    {
      name: 'prod.orders',
      keys: [
        ['prod_view_orders', 'prod_create_orders', 'prod_update_orders', 'prod_delete_orders', 'prod_approve_orders'],
      ],
    },
    { name: 'prod.order_receipts', keys: [['prod_view_receipts', 'prod_complete_receipts', 'prod_delete_receipts']] },
    {
      name: 'prod.requests',
      keys: [['prod_view_requests', 'prod_create_requests', 'prod_update_requests', 'prod_delete_requests']],
    },
    { name: 'shared.other', keys: ['prod_view_reports'] },
  ]),

  Quality: app('quality', 'apps.quality', []),

  Opsi: app('opsi', 'apps.opsi', [
    {
      name: 'opsi.items',
      keys: [
        [
          'opsi_view_items',
          'opsi_view_items_all',
          'opsi_create_items',
          'opsi_create_items_all',
          'opsi_update_items',
          'opsi_update_items_all',
          'opsi_delete_items',
          'opsi_delete_items_all',
        ],
      ],
    },
    { name: 'shared.other', keys: ['opsi_view_reports'] },
  ]),

  Ams: app('ams', 'apps.ams', [
    {
      name: 'ams.assets',
      keys: [
        [
          'ams_assets_view',
          'ams_assets_view_all',
          'ams_assets_create',
          'ams_assets_update',
          'ams_assets_update_all',
          'ams_assets_delete',
          'ams_assets_delete_all',
        ],
      ],
    },
    { name: 'shared.other', keys: [['ams_view_reports', 'ams_view_others_reports']] },
  ]),

  SocialMedia: app('social_media', 'social_media.app_name', [
    'social_media_access_conversations',
    'social_media_modify_resources',
  ]),

  Appointments: app('appointments', 'apps.appointments', []),

  SecuritySecureAccess: app('security_secure_access', 'shared.secure_access', []),
} satisfies Record<string, AppEntry>

/**
 * The property names, such as `GF` or `RealEstates`. They serve to index the registry's type and
 * are not the keys that the rest of the code compares.
 */
type AppName = keyof typeof appRegistry
/**
 * Indexing with the union of all names gives the union of all keys, such as `'general-finances' |
 * 'real_estates'`. It stays exact only while each entry is built by `app` and the registry has no
 * wider annotation.
 */
export type AppKey = (typeof appRegistry)[AppName]['key']

/**
 * Collects the rights from a permission list of any depth. As a conditional type it is applied to
 * each member of a union separately, so strings, chains and groups can stand side by side. For the
 * `gf.payments` group it goes from the group to its `keys`, then to the chain, and ends with
 * `'gf_view_payments' | 'gf_modify_payments'`. Arrays must be tested before groups, since every
 * array has a method called `keys` and would match the last branch too. The `never` for anything
 * else disappears in a union.
 */
type KeysIn<Item> = Item extends string
  ? Item
  : Item extends readonly (infer Member)[]
    ? KeysIn<Member>
    : Item extends { keys: infer Keys }
      ? KeysIn<Keys>
      : never

/**
 * The union of all rights in all apps. A right listed under several apps counts once here, unlike
 * in `allPermissionKeys`. Removing a right from its last place in the registry turns each
 * remaining use that is typed with this into a compile error.
 */
export type PermissionKey = KeysIn<(typeof appRegistry)[AppName]['permissions']>

/**
 * Holds just the exceptions; any other folder is its own namespace. The lookup doesn't normalise,
 * so a key has to be spelt as in the registry, with hyphens. These values also serve as prefixes
 * in `ownerByName`: `human-resources` becomes `hr`, which finds the owner of `hr_view_jobs`. A
 * change here for the sake of messages therefore also changes who owns a right.
 */
const folderNamespaces: Record<string, string> = {
  'task-management': 'tm',
  'general-finances': 'gf',
  common: 'shared',
  'human-resources': 'hr',
}

/**
 * The folder names are stored with hyphens, and `appOfPath` rewrites the folder in a path the same
 * way, so `modules/real_estates/items` and `modules/real-estates/items` both give the key
 * `real_estates`. The values keep the registry's own spelling. The two aliases cover folders that
 * aren't named after their app: `team` leads to `common`, and `tm` to `task-management`. They come
 * after the spread, so they would win over an app with the same key. The type includes `undefined`
 * because a path can name an unknown folder.
 */
const folderApps: Record<string, AppKey | undefined> = {
  ...Object.fromEntries(Object.values(appRegistry).map(({ key }) => [key.replaceAll('_', '-'), key])),
  team: 'common',
  tm: 'task-management',
}

/** The app to which an API path such as `modules/team/members` belongs. Undefined for paths that belong to no app. */
export const appOfPath = (path: string) => folderApps[/^modules\/([^/]+)/.exec(path)?.[1].replaceAll('_', '-') ?? '']

/** The key under which an API client has this app in its rights. */
export const accessKey = (app: string) => `access_${app}`

/** The message namespace for an app key or a folder of the API. */
export const apiFolderNamespace = (folder: string) => folderNamespaces[folder] ?? folder

/**
 * The runtime counterpart of `KeysIn` for one app. `flat` dissolves the chains in a group, and
 * `flatMap` joins the groups with the rights that stand alone. `Quotations` gives its two direct
 * rights, then the two from `crmReports` and `crm_delete_supplier_quotations`, five in all. The
 * order is kept, but the result no longer shows which rights depend on each other. It includes
 * rights that belong to other apps, and is empty for an app without any.
 */
export const appPermissionKeys = (entry: AppEntry): string[] =>
  entry.permissions.flatMap(item => (typeof item === 'string' ? item : item.keys.flat()))

/**
 * A right occurs once for each place that lists it, so `crm_delete_templates` is here twice, from
 * `Common` and from `CRM`. Code that counts or shows the rights has to expect repeats. The cast is
 * needed because `appPermissionKeys` takes the wide entry type and returns plain strings; it holds
 * because `PermissionKey` is derived from the same registry.
 */
export const allPermissionKeys = Object.values(appRegistry).flatMap(appPermissionKeys) as PermissionKey[]

/**
 * An app lists all rights that its pages need, including rights of other apps. Such a right belongs to the app with
 * whose short name it begins, and is given there. Only members without that app get it elsewhere.
 */
export const ownerOfRight = (right: string) =>
  Object.values(walletRights).some((chain: readonly string[]) => chain.includes(right))
    ? appRegistry.GF.key
    : ownerByName(right)

/**
 * Both conditions have to hold. The prefix settles shared rights: `gf_view_reports` is listed by
 * `GF` and `Ga`, but only `GF` has the prefix `gf_`. The list then confirms that the app really
 * gives the right: `hd_delete_customer_branches` begins like a right of `Hd`, which doesn't list
 * it, so the result is undefined. The prefix for `common` is `shared_`, so a right such as
 * `common_view_treasuries` finds no owner here, and `ownerOfRight` has to handle the wallets
 * first.
 */
const ownerByName = (right: string) =>
  Object.values<AppEntry>(appRegistry).find(
    entry => right.startsWith(`${apiFolderNamespace(entry.key)}_`) && appPermissionKeys(entry).includes(right),
  )?.key
