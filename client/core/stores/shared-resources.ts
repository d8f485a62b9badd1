/*
 * Sets up one store over many server lists, from customers and orders to timers, under a common
 * base path. The lists are declared first, and a function then adds the calls that a plain list
 * does not cover. Those calls work on the same collections: read fetches beside the loaded list,
 * at goes to a longer path below it, and under fills the placeholder in its path. Customers depend
 * on their custom fields, so fetchCustomers and getCustomer wait for the cached definitions before
 * they ask for anything else.
 */
import type { BankAccount, Treasury } from '@server/modules/books/record'
import type { ExchangeRate } from '@server/modules/common/exchange-rates'
import type { Customer, CustomerField } from '@server/modules/customers/record'
import type { Item, ItemCategory, ItemIngredient } from '@server/modules/items/record'
import type { SalesCost, SalesOrder, SalesOrderCost } from '@server/modules/sales/record'
import type { User } from '@server/modules/auth/users'
import type { Supplier } from '@server/modules/suppliers/record'
import type { AnyRecord, Id } from '../crud'
import { appStore, collection, type FetchOptions } from '../store'

/**
 * Either language may be missing, so code that shows such a text needs a fallback.
 */
type LocalText = Partial<Record<'ar' | 'en', string>>

export interface Area extends AnyRecord {
  id: number
  name: LocalText
  locale_name?: string
  country_code?: string
  state_id?: number
}

export interface Branch {
  id: number
  name: string
  is_default?: boolean
  /**
   * Branches are deactivated rather than removed: their list below is declared with softDelete and
   * asks a question about deactivating.
   */
  active?: boolean
}

export interface Named {
  id: number
  name: string
}

export interface NamedRecord extends Named {
  group: string
}

/** Kinds and statuses of customers. Each can have more detailed ones below it. */
export interface CustomerClass {
  id: number
  name: LocalText
  parent_id?: number | null
  children?: CustomerClass[]
}

export type { BankAccount, ExchangeRate, Item, ItemCategory, ItemIngredient, Supplier, Treasury }

interface TimerTarget {
  target_id: Id
  target_type: string
}

/**
 * Declares the list of one report. For customer-account the requests go to
 * modules/common/resources/statements/customer-account.
 */
const statements = (report: string) => collection({ path: `/statements/${report}` })

/**
 * Methods that are not written out below come from the lists: cr_statements gives
 * fetchCrStatements, and sales_order_costs gives getSalesOrderCost, whose second argument takes
 * the place of {deal_id}. Renaming a key therefore renames methods that callers use. A list
 * without a path gets one from its key, as sales_orders gives /sales-orders.
 */
export const useSharedResourcesStore = appStore(
  'shared-resources',
  'modules/common/resources',
  {
    filters: collection<Named>(),
    currency_exchange_rates: collection<ExchangeRate>(),
    treasuries: collection<Treasury>(),
    shipping_companies: collection<Named>(),
    customer_fields: collection<CustomerField>({ path: '/customers/fields', cached: true }),
    customer_kinds: collection<CustomerClass>({ path: '/customers/kinds', refetch: true }),
    customer_statuses: collection<CustomerClass>({ path: '/customers/statuses', refetch: true }),
    customers: collection<Customer>(),
    sales_orders: collection<SalesOrder>(),
    sales_order_costs: collection<SalesOrderCost>({ path: '/sales-orders/{deal_id}/extra-costs' }),
    sales_costs: collection<SalesCost>(),
    areas: collection<Area>(),
    bank_accounts: collection<BankAccount>(),
    items: collection<Item>(),
    items_categories: collection<ItemCategory>({ path: '/item-categories' }).named('ItemCategory', 'ItemCategories'),
    item_ingredients: collection<ItemIngredient>({ path: '/items/{item_id}/ingredients' }),
    tags: collection<Named>(),
    named_records: collection<NamedRecord>(),
    branches: collection<Branch>({
      softDelete: true,
      alertMessage: 'shared.deactivate_branch_question',
      alertAction: 'shared.deactivate',
    }),
    users: collection<User>(),
    suppliers: collection<Supplier>(),
    timers: collection(),
    notifications: collection(),
    cr_statements: statements('customer-account'),
    cr_items: statements('customer-kinds'),
    cr_detailed_items: statements('customer-kind-details'),
  },
  (lists, store) => {
    const { customers, customer_fields: fields, items, item_ingredients: ingredients, sales_orders: orders } = lists
    const { areas, bank_accounts: accounts, suppliers, timers } = lists

    /** Customers are shown with their custom fields, so the definitions of the fields are loaded first. */
    const loadFields = () => fields.refetch({}, true)

    return {
      // The type and id are spread last, so params cannot replace them.
      getFilterableFilters: (filterable_type: string, filterable_id: Id, params?: AnyRecord) =>
        lists.filters.read<Named[]>('/filterable', { ...params, filterable_type, filterable_id }),
      storeFilterableFilters: (payload: AnyRecord) =>
        lists.filters.at('/filterable').store(payload, { crudUpdate: false }),

      getCurrencyCurrentExchangeRate: (code: string, params?: { date: string }) =>
        lists.currency_exchange_rates.read<ExchangeRate>(`/${code}`, params),
      fetchTreasuryBalance: (id: Id, params?: AnyRecord) => lists.treasuries.read(`/${id}/balance`, params),
      // Reads below the address of the bank accounts, not from the treasuries list that
      // fetchTreasuryBalance uses.
      fetchTreasury: (params?: AnyRecord) => accounts.read('/treasury', params),
      fetchBankAccountBalance: (id: Id, params?: AnyRecord) => accounts.read(`/${id}/balance`, params),

      // Answers from the kept definitions by default. Pass false for useCache when the fields may
      // have changed on the server.
      fetchCustomerFields: (params?: AnyRecord, useCache = true) => fields.refetch(params, useCache),
      /** Creates a field. If the payload contains an id, updates that field. */
      storeOrUpdateCustomerField: (payload: AnyRecord) => fields.store(payload),
      // Posts the new order first and then reads the fields again, so that the list shows it. If
      // the post fails, the error reaches the caller and nothing is read.
      async reorderCustomerFields(payload: AnyRecord) {
        const answer = await fields.client.post(`${fields.address}/reorder`, payload)
        // The order is already saved here, so a failed reading must not look like a failed
        // reordering.
        await fields.refetch().catch(() => {})
        return answer
      },

      // The id is put after /customer/, so it is not the id of an order as in refreshSalesOrder.
      getCustomerSalesOrder: (id: Id) => orders.read(`/customer/${id}`),
      /** Reads an order of the list again after something else has changed it. Failures are ignored. */
      refreshSalesOrder: (id: Id) => orders.get(id, {}, { forceFetch: true, crudUpdate: true }).catch(() => undefined),
      // Sends a PUT without a payload, and the answer replaces the order in the loaded list. With
      // order 3 loaded as not approved, an answer of { id: 3, approved: true } changes that row in
      // place.
      approveSalesOrder: (id: Id) => orders.at(`/${id}/approve`).update(),
      // The payload has two uses: its deal_id fills the path, so 3 gives
      // /sales-orders/3/extra-costs, and the whole of it is sent. As the function is async, an
      // error thrown while the path is filled becomes a rejection.
      storeSalesOrderCost: async (payload: AnyRecord) =>
        lists.sales_order_costs.under(payload).store(payload, { crudUpdate: false }),

      importAreas: (file: File, extra?: AnyRecord) => areas.importFile(file, extra),

      // Waits for the custom fields unless loadFields is false, and then fetches the page. If the
      // fields cannot be loaded, the customers are not requested and the call rejects. Calls
      // running side by side share one request for the fields.
      async fetchCustomers(params?: AnyRecord, options: FetchOptions & { loadFields?: boolean } = {}) {
        if (options.loadFields ?? true) await loadFields()
        return customers.fetch(params, options.dontStore)
      },
      /** For pickers: does not wait for the list on the page, and does not change it. */
      searchCustomers: async (params?: AnyRecord) => ({ data: await customers.read<Customer[]>('', params) }),
      /** All of them, whatever page the lists in the store contain. */
      allCustomerStatuses: () => lists.customer_statuses.read<CustomerClass[]>(''),
      allCustomerKinds: () => lists.customer_kinds.read<CustomerClass[]>(''),
      // Waits for the fields like fetchCustomers, but has no option to skip them.
      async getCustomer(id?: Id | null, params?: AnyRecord, forceFetch = false) {
        await loadFields()
        return customers.get(id, params, { forceFetch })
      },
      getCustomerByPhoneNumber: (phone: string) => customers.read(`/phone_number/${phone}`),
      getCustomerBalance: (id: Id) => customers.read(`/${id}/balance`),
      // Takes several ids in one call. As crudUpdate is off, a page that shows the list has to
      // fetch it again.
      deleteCustomerBulk: (ids: Id[]) => customers.destroy(ids, true, { crudUpdate: false }),
      exportCustomers: (params?: AnyRecord) => customers.exportFile(params),
      exportCustomerBulk: (params?: AnyRecord) => customers.exportFile(params, '/bulk-export', 'POST'),
      importCustomers: (file: File, extra?: AnyRecord) => customers.importFile(file, extra),
      importCustomerOpeningBalance: (file: File, extra?: AnyRecord) =>
        customers.importFile(file, extra, '/import-opening-balance'),
      // The payload must contain customer_id, because the path is built from it.
      createCustomerUser: (payload: AnyRecord) => customers.at(`/${payload.customer_id}/create-user`).store(payload),
      completeBeginningBalance: (payload: AnyRecord) =>
        customers.at('/bb-completion').store(payload, { crudUpdate: false }),
      // The client needs the complete address, while send and read take a path relative to the
      // list.
      reassignMember: (payload: AnyRecord) => customers.client.post(`${customers.address}/reassign-member`, payload),

      // Takes the id of a meeting, whereas fetchScheduledMeetings takes that of a customer and has
      // the parts of the path the other way round.
      getScheduledMeeting: (id: Id) => customers.read(`/meetings/${id}`),
      fetchDateScheduledMeetings: (params?: AnyRecord) => customers.read('/meetings/date-meetings', params),
      createScheduledMeeting: (customer_id: Id, call_id?: Id) =>
        customers.send(`/${customer_id}/meetings`, { customer_id, call_id }),
      /** Only booked meetings. */
      fetchScheduledMeetings: (customer: Id) => customers.read(`/${customer}/meetings`),
      /** Whether the time is already taken. */
      checkScheduledMeetingDate: async (payload: AnyRecord) =>
        Boolean(await customers.send('/meetings/check-meeting-date', payload)),
      // The payload must name the meeting in meeting_id, which becomes part of the path and is
      // sent along as well.
      submitScheduledMeeting: (payload: AnyRecord) => customers.send(`/meetings/${payload.meeting_id}`, payload),

      sendCustomerBulkMail: (payload: AnyRecord) => customers.send('/bulk-mail', payload),
      getCustomerBulkMailFilter: (params?: AnyRecord) => customers.read('/bulk-mail/filter', params),
      sendCustomerBulkMailFilter: (payload: AnyRecord) => customers.send('/bulk-mail/filter', payload),

      getBulkItems: (params: { codes: string[] }) => items.read<Item[]>('/bulk', params),
      importItems: (file: File, extra?: AnyRecord) => items.importFile(file, extra),
      exportItems: (params?: AnyRecord) => items.exportFile(params),
      registerItemCatalogueViews: (views: AnyRecord[]) => items.send('/catalogue-views', { views }),
      // The server wraps the new price in data. It is unwrapped here, so callers get the price
      // itself.
      storeItemPrice: (item: Id, payload: { category_id: Id; price: number }) =>
        items.send<{ data: Item['category_prices'][number] }>(`/${item}/prices`, payload).then(({ data }) => data),
      // Price 7 of item 4 is deleted at /items/4/prices/7. The list contains items, not prices, so
      // crudUpdate has to stay off: otherwise 7 would be taken for the id of an item in it.
      deleteItemPrice: (item: Id, price: Id) =>
        items.at(`/${item}/prices`).destroy(price, false, { crudUpdate: false }),
      // The bare item id fills {item_id}, so item 4 is read from /items/4/ingredients.
      fetchItemIngredients: async (item: Id, params?: AnyRecord) => ingredients.under(item).fetch(params),
      storeItemIngredient: async (item: Id, payload: AnyRecord) => ingredients.under(item).store(payload),
      deleteItemIngredient: async (item: Id, id: Id) => ingredients.under(item).destroy(id, true),

      getSupplierBalance: (id: Id, params?: AnyRecord) => suppliers.read(`/${id}/balance`, params),
      importSuppliers: (file: File, extra?: AnyRecord) => suppliers.importFile(file, extra),
      exportSuppliers: (params?: AnyRecord) => suppliers.exportFile(params),

      // Starting and stopping are both sent as new records to their own paths, and crudUpdate is
      // off so that the answers do not become rows of the timers list.
      startTimer: (timer: TimerTarget & { started_location: string }) =>
        timers.at('/start').store(timer, { crudUpdate: false }),
      stopTimer: (timer: TimerTarget & { stopped_location: string }) =>
        timers.at('/stop').store(timer, { crudUpdate: false }),

      readNotification: (id: Id) => lists.notifications.at(`/${id}/read`).update(),
      // Approvals have no list here, so the path starts from the store itself and gives
      // modules/common/resources/approvals/6/approve for id 6.
      approvalApprove: (id: Id) => store.at(`/approvals/${id}/approve`).update(),
    }
  },
)
