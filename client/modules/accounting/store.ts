import type { ChartAccount, FoundAccount } from '@server/modules/accounting/accounts'
import type { Journal } from '@server/modules/accounting/journal-record'
import type { CostCenter } from '@server/modules/books'
import type { AnyRecord, Fetched, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

const isAside = (options?: FetchOptions | boolean) => (typeof options === 'object' ? options.dontStore : options)

export const useGaStore = appStore(
  'general-accounting',
  'modules/ga',
  {
    accounts: collection<ChartAccount>({ listUpdate: false }),
    cost_centers: collection<CostCenter & { descendants?: CostCenter[] }>({ listUpdate: false }),
    journals: collection<Journal>(),
  },
  ({ accounts, cost_centers, journals }) => ({
    searchAccounts: (params?: AnyRecord, options?: FetchOptions | boolean) =>
      accounts.at('/search').fetch(params, isAside(options)) as unknown as Promise<Fetched<FoundAccount[]> | undefined>,
    searchCostCenters: (params?: AnyRecord, options?: FetchOptions | boolean) =>
      cost_centers.at('/search').fetch(params, isAside(options)),

    /** Not the account itself but those directly under it; -1 answers the top level. */
    getAccount: (id: Id, params?: AnyRecord) => accounts.read<ChartAccount[]>(`/${Number(id)}`, params),
    /** Likewise the centers under it. */
    getCostCenter: (id: Id, params?: AnyRecord) => cost_centers.read<CostCenter[]>(`/${Number(id)}`, params),
    getJournal: (id?: Id | null, params?: AnyRecord) => journals.get(id, params, { forceFetch: true }),

    /** Gives a record of another app, as a supplier, an account of its own. */
    generateResourceGaAccount: (type: string, id: Id) =>
      accounts.at('/generate').store({ type, id }, { crudUpdate: false }),
  }),
)
