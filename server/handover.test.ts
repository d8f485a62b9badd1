import { getTableColumns, getTableName } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { markOf, tables } from './core/columns'
import './modules'
import { parts } from './modules/team/handover'
import { members } from './modules/team/tables'

/**
 * Who has made, sold or decided something stays named there, and what belongs to a member himself, such as his targets,
 * goes to nobody. Only if he still has something to do with a record is it handed over.
 */
// prettier-ignore
const staysHis = [
  'absences.creator_id', 'action_plan_slots.member_id', 'action_plans.approval_member_id',
  'action_plans.creator_member_id', 'activity_tracks.member_id', 'afs_inquiries.member_id',
  'afs_requests.member_id', 'afs_spare_parts.confirm_member_id', 'approval_approvers.member_id',
  'approval_cycle_approvers.approver_id', 'assets.member_id', 'attendances.force_checkout_member_id',
  'call_logs.member_id', 'call_participants.member_id', 'calls.representative_id',
  'cash_expenses.expense_member_id', 'cash_expenses.member_id', 'cash_receipts.member_id',
  'contract_templates.member_id', 'contracts.member_id', 'customer_quotation_participants.member_id',
  'customer_quotations.author_id', 'employee_goals.assigned_by_id',
  'employee_goals.employee_id', 'employee_kras.assigned_by_id', 'employee_kras.employee_id',
  'employee_penalties.creator_id', 'employee_skills.assigned_by_id', 'employee_skills.employee_id',
  'employees.member_id', 'ems_campaigns.member_id', 'event_triggers.member_id', 'expenses.member_id',
  'export_orders.member_id', 'file_entries.member_id', 'hd_tickets.opened_by_id', 'hms_hotels.member_id',
  'hms_rates.member_id', 'hms_reservations.member_id', 'hms_room_reservations.member_id',
  'hr_contract_templates.member_id', 'invoice_signatures.member_id', 'invoices.member_id', 'journals.member_id',
  'lead_referral_costs.member_id', 'leads.reassign_member_id', 'lms_groups.member_id',
  'lms_inquiry_comments.member_id', 'lms_lecturers.member_id', 'lms_session_articles.member_id',
  'lms_sessions.member_id', 'lms_student_payments.member_id', 'lms_surveys.member_id',
  'member_availabilities.member_id', 'member_comment_tags.member_id', 'member_comments.member_id',
  'member_filters.member_id', 'member_location_records.member_id', 'member_whatsapp_channels.member_id',
  'order_tracks.member_id', 'payments.member_id', 'pbs_reservations.member_id', 'pms_bounce_invoices.member_id',
  'pms_invoices.member_id', 'pms_purchase_orders.member_id', 'pms_requests.member_id', 'pos_orders.member_id',
  'pos_sessions.member_id', 'printable_templates.member_id', 'prod_orders.member_id', 'prod_requests.member_id',
  'real_estate_items.creator_id', 'revenues.member_id', 'sales_orders.member_id', 'scheduled_payments.member_id',
  'secure_access_whitelists.member_id', 'sfs_forms.member_id', 'sms_messages.member_id',
  'stock_requests.member_id', 'stock_transactions.operator_id', 'supplier_quotations.member_id',
  'suppliers.member_id', 'targets.representative_id', 'team_members.member_id', 'team_note_members.member_id',
  'team_notes.author_id', 'timers.member_id', 'tm_members.member_id', 'tm_project_members.member_id',
  'tm_task_group_members.member_id', 'tm_task_groups.member_id', 'tm_tasks.member_id',
  'transaction_chains.member_id', 'treasury_members.member_id', 'warehouse_members.member_id',
]

test('every column with a member who still has something to do says how that is handed over', () => {
  // Other tests have tables of their own.
  const ofSuite = [...tables.keys()].filter(table => !getTableName(table).startsWith('test_'))
  const columns = ofSuite.flatMap(table =>
    Object.values(getTableColumns(table))
      .filter(column => markOf(column).refersTo?.() === members && !parts.has(column))
      .map(column => `${getTableName(table)}.${column.name}`),
  )
  expect(
    columns.sort(),
    'Call `handsOver` for it (`modules/team/handover.ts`), or add it to the list in this test',
  ).toEqual(staysHis)
})
