/*
 * Builds the contract routes: a list for each contract type, followed by the pages for fields and
 * templates. The lists share one component and differ in the contract_type on their route, so a
 * type added to the contract gets its page without a change here.
 */
import { hrContractTypes } from '@contract/employees'
import type { AppRoute } from '@/core/router/app-module'

/**
 * Shared by the routes for creating and editing, of which only the second has a template_id.
 */
const templatePage = () => import('./ContractTemplateFormPage.vue')

/**
 * Underscores become hyphens in the path but stay in the name: a type a_b gives contracts/a-b and
 * hr_contracts_a_b.
 */
export const contractPages: AppRoute[] = [
  ...hrContractTypes.map(type => ({
    path: `contracts/${type.replaceAll('_', '-')}`,
    name: `hr_contracts_${type}`,
    title: `hr.contracts_list_${type}`,
    contract_type: type,
    permissions: ['hr_view_contracts' as const],
    page: () => import('./ContractsPage.vue'),
  })),
  {
    path: 'contracts/fields',
    name: 'hr_contract_fields',
    title: 'hr.contract_fields',
    permissions: ['hr_modify_contract_fields'],
    page: () => import('./ContractFieldsPage.vue'),
  },
  {
    path: 'contracts/templates',
    name: 'hr_contract_templates',
    title: 'hr.contract_templates',
    permissions: ['hr_view_contract_templates'],
    page: () => import('./ContractTemplatesPage.vue'),
  },
  {
    path: 'contracts/templates/create',
    name: 'hr_contract_templates_create',
    title: 'hr.create_contract_template',
    permissions: ['hr_view_contract_templates'],
    page: templatePage,
  },
  {
    path: 'contracts/templates/edit/:template_id',
    name: 'hr_contract_templates_edit',
    title: 'hr.update_contract_template',
    permissions: ['hr_view_contract_templates'],
    page: templatePage,
  },
]
