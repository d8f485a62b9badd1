/*
 * Keeps contracts, templates and the definitions of their custom fields in one store. Reading
 * contracts or templates also loads the definitions, so both are there when the caller continues.
 * Fields can be saved and reordered through the actions at the end.
 */
import type { HrContract, HrContractField, HrContractTemplate } from '@server/modules/people/contracts'
import { handlersOfContractFields } from '@/components/custom-fields/definition'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { HrContract, HrContractField, HrContractTemplate }

export const useHrContractsStore = appStore(
  'hr-contracts',
  'modules/human-resources',
  {
    contracts: collection<HrContract>(),
    contract_fields: collection<HrContractField>({ path: '/contracts/fields', cached: true }),
    templates: collection<HrContractTemplate>({ path: '/contracts/templates' }).named(
      'ContractTemplate',
      'ContractTemplates',
    ),
  },
  ({ contracts, contract_fields: fields, templates }) => {
    /** Contracts and templates need the definitions of their fields, so they are loaded too. */
    const withFields = async <T>(reading: Promise<T>) => (await Promise.all([reading, fields.refetch({}, true)]))[0]
    // The reading actions start both requests at once and return the answer of the first. If
    // either fails, the whole call rejects, so no contract is returned without its definitions.
    return {
      fetchContracts: (params?: AnyRecord, { dontStore }: FetchOptions = {}) =>
        withFields(contracts.fetch(params, dontStore)),
      getContract: (id?: Id | null, params?: AnyRecord, forceFetch = false) =>
        withFields(contracts.get(id, params, { forceFetch })),
      fetchContractTemplates: (params?: AnyRecord, { dontStore }: FetchOptions = {}) =>
        withFields(templates.fetch(params, dontStore)),
      getContractTemplate: (id?: Id | null, params?: AnyRecord, forceFetch = false) =>
        withFields(templates.get(id, params, { forceFetch })),
      storeOrUpdateContractField: (field: AnyRecord) => fields.store(field),
      reorderContractFields: async (order: AnyRecord) => {
        await fields.send('/reorder', order)
        // The order has been saved by now. A failed reload is ignored, or the caller would take it
        // for a failure to save.
        await fields.refetch().catch(() => {})
      },
    }
  },
)

/**
 * The store is looked up at the call and not on import.
 */
export const contractFieldHandlers = () => handlersOfContractFields(useHrContractsStore())
