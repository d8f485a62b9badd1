/*
 * Keeps contracts, the definitions of their fields and the templates in one store. Reading
 * contracts also asks for the definitions, and changing a definition loads the list of them again
 * before the caller gets the answer.
 */
import type { CrmContract, CrmContractField, CrmContractTemplate } from '@server/modules/contracts/record'
import { handlersOfContractFields } from '@/components/custom-fields/definition'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { CrmContract, CrmContractField, CrmContractTemplate }

export const useCrmContractsStore = appStore(
  'crm-contracts',
  'modules/crm',
  {
    contracts: collection<CrmContract>(),
    contract_fields: collection<CrmContractField>({ path: '/contracts/fields', cached: true }),
    templates: collection<CrmContractTemplate>({ path: '/contracts/templates' }).named(
      'ContractTemplate',
      'ContractTemplates',
    ),
  },
  ({ contracts, contract_fields: fields }) => {
    /** A contract needs the definitions of its fields, so they are loaded too. */
    const withFields = async <T>(reading: Promise<T>) => (await Promise.all([reading, fields.refetch({}, true)]))[0]

    /** The server returns the fields in their order, so the list is loaded again. */
    const thenInOrder = async <T>(change: Promise<T>) => {
      // A failed change rejects here, so nothing is loaded again. A failed reload is swallowed,
      // because the change itself has succeeded by then and its answer must still reach the
      // caller.
      const answer = await change
      await fields.refetch().catch(() => {})
      return answer
    }

    return {
      // Both requests run side by side and the caller gets the answer for the contracts only. If
      // either fails, the whole call rejects.
      fetchContracts: (params?: AnyRecord, { dontStore }: FetchOptions = {}) =>
        withFields(contracts.fetch(params, dontStore)),
      getContract: (id?: Id | null, params?: AnyRecord, forceFetch = false) =>
        withFields(contracts.get(id, params, { forceFetch })),
      exportContracts: (params: AnyRecord) => contracts.exportFile(params),
      approveContract: (id: Id) => contracts.at(`/${id}/approve`).update(),

      storeOrUpdateContractField: (field: AnyRecord) => thenInOrder(fields.store(field)),
      reorderContractFields: (order: AnyRecord) => thenInOrder(fields.send('/reorder', order)),
    }
  },
)

/**
 * A function, so the store is asked for when the handlers are needed and not while the module
 * loads.
 */
export const contractFieldHandlers = () => handlersOfContractFields(useCrmContractsStore())
