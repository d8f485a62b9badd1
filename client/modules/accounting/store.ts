/*
 * Sets up the store for accounts, cost centers and journals and adds the calls that go beyond the
 * plain collections. Searches go to their own /search path, and the tree is read one level at a
 * time through getAccount and getCostCenter.
 */
import type { ChartAccount, FoundAccount } from '@server/modules/accounting/accounts'
import type { Journal } from '@server/modules/accounting/journal-record'
import type { CostCenter } from '@server/modules/books'
import type { AnyRecord, Fetched, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

/**
 * Callers may pass the flag itself or an options object. The searches reduce both to this one
 * flag, so an object's other options are not passed on.
 */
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
    // The cast is needed because a search answers with FoundAccount records, while the collection
    // is typed for ChartAccount.
    searchAccounts: (params?: AnyRecord, options?: FetchOptions | boolean) =>
      accounts.at('/search').fetch(params, isAside(options)) as unknown as Promise<Fetched<FoundAccount[]> | undefined>,
    searchCostCenters: (params?: AnyRecord, options?: FetchOptions | boolean) =>
      cost_centers.at('/search').fetch(params, isAside(options)),

    /** Returns the accounts directly below it, not the account itself. -1 returns the top level. */
    getAccount: (id: Id, params?: AnyRecord) => accounts.read<ChartAccount[]>(`/${Number(id)}`, params),
    /** The same for cost centers. */
    getCostCenter: (id: Id, params?: AnyRecord) => cost_centers.read<CostCenter[]>(`/${Number(id)}`, params),
    // Asks for a forced fetch, so a journal is not served from what the store already holds.
    getJournal: (id?: Id | null, params?: AnyRecord) => journals.get(id, params, { forceFetch: true }),

    /** Creates an account for a record of another app, such as a supplier. */
    generateResourceGaAccount: (type: string, id: Id) =>
      accounts.at('/generate').store({ type, id }, { crudUpdate: false }),
  }),
)
