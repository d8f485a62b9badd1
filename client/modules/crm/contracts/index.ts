/*
 * Registers the contract pages and their menu group. One list of contract types drives both: each
 * type gives a route and a menu entry, tied together by the same name. The keys of the group's
 * children are route names, so a renamed route needs its key changed too. One page component
 * serves the full list and the lists by type, and one form serves creating and editing.
 */
import { contractTypes } from '@contract/contracts'
import type { AppSection } from '@/core/router/app-module'

/**
 * A type `a_b` gets the path `a-b`, while its name, title and `contract_type` keep the underscore.
 * The whole object is spread into the route, so the type travels with it.
 */
const lists = contractTypes.map(type => ({
  path: type.replaceAll('_', '-'),
  name: `crm_contracts_${type}`,
  title: `crm.contracts_list_${type}`,
  contract_type: type,
}))

const listPage = () => import('./CrmContractsPage.vue')
const templatePage = () => import('./CrmContractTemplateFormPage.vue')

export const contracts: AppSection = {
  routes: [
    {
      path: 'contracts',
      children: [
        { path: '', name: 'crm_contracts', title: 'crm.contracts', page: listPage },
        ...lists.map(list => ({ ...list, page: listPage })),
        {
          path: 'fields',
          name: 'crm_contract_fields',
          title: 'crm.contract_fields',
          page: () => import('./CrmContractFieldsPage.vue'),
        },
        {
          path: 'templates',
          name: 'crm_contract_templates',
          title: 'crm.contract_templates',
          page: () => import('./CrmContractTemplatesPage.vue'),
        },
        {
          path: 'templates/create',
          name: 'crm_contract_templates_create',
          title: 'crm.create_contract_template',
          page: templatePage,
        },
        {
          path: 'templates/edit/:template_id',
          name: 'crm_contract_templates_edit',
          title: 'crm.update_contract_template',
          page: templatePage,
        },
      ],
    },
  ],
  menu: [
    {
      key: 'crm_contracts_group',
      label: 'crm.contracts',
      icon: 'file-signature',
      children: [
        { key: 'crm_contracts', label: 'crm.contracts_all' },
        ...lists.map(({ name, contract_type }) => ({ key: name, label: `crm.contract_type_${contract_type}` })),
        { key: 'crm_contract_templates', label: 'crm.contract_templates' },
        { key: 'crm_contract_fields', label: 'crm.contract_fields' },
      ],
    },
  ],
}
