import { hrContractTypes } from '@contract/employees'
import type { MenuEntry } from '@/core/router/app-module'
import { reports } from './reports'

/** The complete menu in its order. An entry is visible if a part of the app has a page with its name. */
export const menu: MenuEntry[] = [
  { key: 'hr_reports_overview', label: 'shared.dashboard', icon: 'tachometer-alt', permissions: ['hr_view_reports'] },
  {
    key: 'hr_attendance_parent',
    label: 'hr.attendance',
    icon: 'ticket-alt',
    children: [
      { key: 'hr_attendance', label: 'hr.attendance_checking' },
      { key: 'hr_attendance_penalties', label: 'hr.attendance_penalties' },
    ],
  },
  { key: 'hr_salaries', label: 'hr.salaries', icon: 'hand-holding-usd' },
  { key: 'hr_employee_penalties', label: 'hr.employee_penalties', icon: 'hand-holding-usd' },
  { key: 'hr_employees', label: 'hr.employees', icon: 'users-cog' },
  { key: 'hr_absences', label: 'hr.absences', icon: 'calendar-times' },
  {
    key: 'hr_orders',
    label: 'hr.orders',
    icon: 'file-contract',
    children: [
      { key: 'hr_orders_attendances', label: 'hr.attendance_orders' },
      { key: 'hr_orders_loans', label: 'hr.loan_orders' },
    ],
  },
  {
    key: 'hr_jobs_parent',
    label: 'hr.jobs',
    icon: 'briefcase',
    children: [
      { key: 'hr_jobs', label: 'hr.jobs' },
      { key: 'hr_jobs_titles', label: 'hr.jobs_titles' },
      { key: 'hr_jobs_applications', label: 'hr.jobs_applications' },
    ],
  },
  {
    key: 'hr_custodies_parent',
    label: 'hr.employee_custodies',
    icon: 'laptop',
    permissions: ['hr_view_employee_custodies'],
    children: [
      { key: 'hr_custodies', label: 'hr.employee_custodies' },
      { key: 'hr_custody_properties', label: 'hr.custody_properties' },
    ],
  },
  {
    key: 'hr_ratings_parent',
    label: 'hr.ratings',
    icon: 'star-half-alt',
    children: [
      { key: 'hr_rating_orders', label: 'hr.rating_orders' },
      { key: 'hr_self_ratings', label: 'hr.self_ratings' },
      { key: 'hr_employee_ratings', label: 'hr.employee_ratings' },
      { key: 'hr_ratings_employees_kras', label: 'hr.employees_kras' },
      { key: 'hr_ratings_employees_skills', label: 'hr.employee_skills' },
      {
        key: 'hr_ratings_resources',
        label: 'shared.resources',
        permissions: ['admin'],
        children: [
          { key: 'hr_rating_resources_kras', label: 'hr.kras' },
          { key: 'hr_rating_resources_questions', label: 'hr.rating_questions' },
        ],
      },
    ],
  },
  {
    key: 'hr_contracts_parent',
    label: 'hr.contracts',
    icon: 'file-signature',
    permissions: ['hr_view_contracts', 'hr_view_contract_templates'],
    children: [
      {
        key: 'hr_contracts',
        label: 'hr.contracts_list',
        children: hrContractTypes.map(type => ({ key: `hr_contracts_${type}`, label: `hr.contracts_list_${type}` })),
      },
      { key: 'hr_contract_templates', label: 'hr.contract_templates' },
      { key: 'hr_contract_fields', label: 'hr.contract_fields' },
    ],
  },
  {
    key: 'hr_resources',
    label: 'shared.resources',
    icon: 'project-diagram',
    children: [
      { key: 'hr_branches', label: 'hr.branches' },
      { key: 'hr_departments', label: 'hr.departments' },
      { key: 'hr_shifts', label: 'hr.shifts' },
      { key: 'hr_delay_slices', label: 'hr.delay_slices' },
      { key: 'penalty_types', label: 'hr.penalty_types' },
      { key: 'hr_organization_structure', label: 'hr.organization_structure' },
      { key: 'hr_salaries_tax_groups', label: 'hr.salaries_tax_groups' },
      { key: 'hr_skills', label: 'hr.skills' },
      { key: 'hr_salary_items', label: 'hr.salary_items' },
      { key: 'hr_holidays', label: 'hr.holidays' },
    ],
  },
  reports.menu,
]
