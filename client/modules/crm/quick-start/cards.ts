type Card = [label: string, route: string, picture: string]

/** By the label of their group. */
export const cards: Record<string, Card[]> = {
  'shared.important_reports': [
    ['shared.dashboard', 'crm_dashboard', 'dashboard.png'],
    ['crm.call_results_report', 'crm_reports_call_results', 'actions report.png'],
    ['crm.reports_source_sales', 'crm_reports_source_sales', 'sales by soirce.png'],
    ['crm.reports_targets_progress', 'crm_reports_targets_progress', 'target progress.png'],
    ['crm.reports_call_collection_details', 'crm_reports_call_collection_details', 'collection report.png'],
    ['crm.reports_duration_daily_timeline', 'crm_reports_duration_daily_timeline', 'call durations.png'],
    ['crm.reports_visit_timeline', 'crm_reports_visit_timeline', 'timeline.png'],
    ['crm.reports_member_detailed_statistics', 'crm_reports_member_detailed_statistics', 'team sales.png'],
    ['shared.all_reports', 'crm_reports', 'reports.png'],
  ],
  'crm.marketing': [
    ['crm.leads', 'crm_leads', 'leads.png'],
    ['crm.leads_cost', 'crm_lead_referral_costs', 'leads cost.png'],
    ['crm.reports_leads_campaign_statistics', 'crm_reports_leads_campaign_statistics', 'compagin analysis.png'],
  ],
  'crm.sales': [
    ['crm.clients', 'crm_companies', 'clients.png'],
    ['crm.sales_pipelines', 'crm_calls', 'salespipelne.png'],
    ['crm.scheduled_actions', 'crm_scheduled_actions', 'scheduled.png'],
    ['crm.delayed_actions', 'crm_delayed_actions', 'delayed.png'],
    ['crm.action_plans', 'crm_action_plans_calendar', 'plan2.png'],
    ['crm.targets', 'crm_targets', 'targets.png'],
    ['crm.commissions_n_schemas', 'crm_target_commissions', 'comissions.png'],
  ],
  'crm.projects': [
    ['crm.project_list', 'crm_projects', 'projects.png'],
    ['crm.customer_quotation', 'crm_customer_quotations', 'quotations.png'],
    ['crm.projects_overview', 'crm_reports_projects_overview', 'project overview.png'],
  ],
  'shared.resources': [
    ['shared.categories', 'resources_items_categories', 'categories.png'],
    ['shared.items', 'resources_items', 'items.png'],
    ['shared.areas', 'resources_areas', 'plan.png'],
  ],
  'team.team': [
    ['team.members', 'team_members', 'members.png'],
    ['team.teams', 'team_teams', 'teams.png'],
    ['team.permission_sets', 'team_permission_sets', 'permission set.png'],
    ['shared.notifications', 'team_notes', 'teamnotify.png'],
  ],
  'shared.control': [
    ['settings.app_settings', 'app_settings', 'settings.png'],
    ['settings.api', 'api_settings', 'api.png'],
    ['shared.password_settings', 'account_password', 'passwotrd settinh.png'],
  ],
}
