/**
 * Holds shortcut cards as plain data, grouped under the translation key of each group. A card is a
 * tuple, so the position decides the meaning: first the label key, then the route name, then the
 * picture. The three are independent of each other; 'crm.clients', for example, leads to the route
 * 'crm_companies'. Route names are plain strings here, so when a route such as 'crm_projects' is
 * renamed in its section, the card must be changed by hand, as the type check reports nothing.
 * Groups and cards keep the order in which they are written.
 */
type Card = [label: string, route: string, picture: string]

/** By the label of their group. */
export const cards: Record<string, Card[]> = {
  'shared.important_reports': [
    ['shared.dashboard', 'crm_dashboard', 'dashboard'],
    ['crm.call_results_report', 'crm_reports_call_results', 'actions report'],
    ['crm.reports_source_sales', 'crm_reports_source_sales', 'sales by soirce'],
    ['crm.reports_targets_progress', 'crm_reports_targets_progress', 'target progress'],
    ['crm.reports_call_collection_details', 'crm_reports_call_collection_details', 'collection report'],
    ['crm.reports_duration_daily_timeline', 'crm_reports_duration_daily_timeline', 'call durations'],
    ['crm.reports_visit_timeline', 'crm_reports_visit_timeline', 'timeline'],
    ['crm.reports_member_detailed_statistics', 'crm_reports_member_detailed_statistics', 'team sales'],
    ['shared.all_reports', 'crm_reports', 'reports'],
  ],
  'crm.marketing': [
    ['crm.leads', 'crm_leads', 'leads'],
    ['crm.leads_cost', 'crm_lead_referral_costs', 'leads cost'],
    ['crm.reports_leads_campaign_statistics', 'crm_reports_leads_campaign_statistics', 'compagin analysis'],
  ],
  'crm.sales': [
    ['crm.clients', 'crm_companies', 'clients'],
    ['crm.sales_pipelines', 'crm_calls', 'salespipelne'],
    ['crm.scheduled_actions', 'crm_scheduled_actions', 'scheduled'],
    ['crm.delayed_actions', 'crm_delayed_actions', 'delayed'],
    ['crm.action_plans', 'crm_action_plans_calendar', 'plan2'],
    ['crm.targets', 'crm_targets', 'targets'],
    ['crm.commissions_n_schemas', 'crm_target_commissions', 'comissions'],
  ],
  'crm.projects': [
    ['crm.project_list', 'crm_projects', 'projects'],
    ['crm.customer_quotation', 'crm_customer_quotations', 'quotations'],
    ['crm.projects_overview', 'crm_reports_projects_overview', 'project overview'],
  ],
  'shared.resources': [
    ['shared.categories', 'resources_items_categories', 'categories'],
    ['shared.items', 'resources_items', 'items'],
    ['shared.areas', 'resources_areas', 'plan'],
  ],
  'team.team': [
    ['team.members', 'team_members', 'members'],
    ['team.teams', 'team_teams', 'teams'],
    ['team.permission_sets', 'team_permission_sets', 'permission set'],
    ['shared.notifications', 'team_notes', 'teamnotify'],
  ],
  'shared.control': [
    ['settings.app_settings', 'app_settings', 'settings'],
    ['settings.api', 'api_settings', 'api'],
    ['shared.password_settings', 'account_password', 'passwotrd settinh'],
  ],
}
