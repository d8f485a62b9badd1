/*
 * Keeps the warehouse data of the client in one store and sends its requests to the server. Each
 * collection covers one kind of record, and the actions add the paths for a single warehouse, item
 * or member. The store also carries a prefill from another app to the form of a new note:
 * openPrefilled puts it in and takePrefill fetches it.
 */
import type { WsmTransaction, WsmWarehouse, WsmWarehouseSection } from '@server/modules/warehouses/record'
import type { WsmRequest } from '@server/modules/warehouses/requests'
import type { WsmWarehouseItem } from '@server/modules/warehouses/shelves'
import type { WsmWarehouseMember } from '@server/modules/warehouses/warehouses'
import type { AnyRecord, Id } from '@/core/crud'
import { handOver } from '@/core/hand-over'
import { buildFormData, pathSegment, type Answer } from '@/core/http'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { WsmRequest, WsmTransaction, WsmWarehouse, WsmWarehouseItem, WsmWarehouseMember, WsmWarehouseSection }

/**
 * A line that another app proposes for a new note. The item and quantity are required, while
 * limits, prices and the link to the source line may be missing.
 */
export interface PrefilledLine {
  /** The line of the document that it moves. */
  source_line_id?: number | null
  item: AnyRecord
  quantity: number
  /** The largest quantity that the line may have. */
  quantity_limit?: number
  custom_price?: number
  custom_cost?: number
  expires_at?: string | null
}

/** What another app passes to the form of a new note. */
export interface WsmTransactionPrefill {
  /**
   * A document is named either by its sales order or by the pair of reference_id and
   * reference_type, and getOpenGoods sends these same three fields.
   */
  sales_order_id?: number
  reference_id?: number
  reference_type?: string
  customer?: AnyRecord | null
  supplier?: AnyRecord | null
  items?: PrefilledLine[]
}

/**
 * Gives one path segment with its leading slash, or nothing for a missing id. With id 5 the path
 * for items becomes /5/items, and without an id it becomes /items, which is not tied to one
 * warehouse. An id of 0 counts as missing.
 */
const part = (id?: Id | null) => (id ? `/${pathSegment(id)}` : '')

export const useWsmStore = appStore(
  'wsm',
  'modules/wsm',
  {
    warehouses: collection<WsmWarehouse>(),
    warehouse_items: collection<WsmWarehouseItem>({ path: '/warehouses' }),
    warehouse_members: collection<WsmWarehouseMember>({ path: '/warehouses/{warehouse_id}/members' }),
    warehouse_sections: collection<WsmWarehouseSection>({ path: '/warehouses/{warehouse_id}/sections' }),
    transactions: collection<WsmTransaction>(),
    requests: collection<WsmRequest>(),
  },
  ({ warehouses, warehouse_items, warehouse_members, warehouse_sections, transactions, requests }) => {
    // The slot starts at null, which stands for a form opened without a prefill.
    const prefilled = handOver<WsmTransactionPrefill, null>(null)
    // The type parameter describes the expected answer to the compiler and checks nothing at run
    // time. Callers that change the shape through params have to name the matching type.
    const getWarehouseItemStock = <T = { warehouse: string | null; stock: number }>(itemId: Id, params?: AnyRecord) =>
      warehouses.read<T>(`/item-stock${part(itemId)}`, params)

    return {
      transaction_form_data: prefilled.slot,
      takePrefill: prefilled.take,
      openPrefilled: prefilled.open,

      exportWarehouseItems: (params: AnyRecord) =>
        warehouses.exportFile(params, `${part(params.warehouse_id)}/items/export`),

      // Passing dontStore leaves the decision about keeping the fetched rows to the call, so a
      // picker can search without replacing a list on screen.
      fetchWarehouseItems: (warehouseId?: Id | null, params?: AnyRecord, { dontStore }: FetchOptions = {}) =>
        warehouse_items.at(`${part(warehouseId)}/items`).fetch(params, dontStore),
      fetchWarehouseItemSerials: (warehouseId?: Id | null, params?: AnyRecord) =>
        warehouses.read<string[]>(`${part(warehouseId)}/items/serials`, params),
      updateWarehouseItemData: (warehouseId: Id, itemId: Id, data: AnyRecord) =>
        warehouses.at(`${part(warehouseId)}/items${part(itemId)}`).update(data, { crudUpdate: false }),
      getWarehouseItemStock,
      // Uses the same address as the plain stock, but item_alts changes the answer to a list of
      // stocks for each warehouse. It is set after params so that a caller cannot switch it off.
      getWarehouseItemAltStocks: (itemId: Id, params?: AnyRecord) =>
        getWarehouseItemStock<{
          warehouse: string | null
          item_stocks: { id: number; item: AnyRecord; stock: number }[]
        }>(itemId, { ...params, item_alts: true }),
      getItemStocks: (itemId: Id) =>
        warehouses.read<{ warehouse: string; item_stock: number }[]>(`/item-stocks${part(itemId)}`),

      // The server may answer null, which becomes an empty list so that callers can loop over the
      // result directly.
      fetchWarehouseMemberPermissions: async (warehouseId: Id, id: Id) =>
        (await warehouse_members.under(warehouseId).read<{ permission: string }[] | null>(`${part(id)}/permissions`)) ??
        [],
      updateWarehouseMemberPermissions: (warehouseId: Id, id: Id, permissions: string[]) =>
        warehouse_members.under(warehouseId).send(`${part(id)}/permissions`, { permissions }),
      deleteWarehouseMember: (warehouseId: Id, id: Id) => warehouse_members.under(warehouseId).destroy(id, true),

      // The payload is used twice, for the warehouse in the path and as the data to save, so it
      // must contain warehouse_id.
      storeWarehouseSection: (payload: AnyRecord) => warehouse_sections.under(payload).store(payload),
      deleteWarehouseSection: (warehouseId: Id, id: Id) => warehouse_sections.under(warehouseId).destroy(id, true),

      /** How much of each item a new note of this document can still move. */
      getOpenGoods: ({ sales_order_id, reference_type, reference_id }: WsmTransactionPrefill) =>
        warehouses
          .from('modules/wsm/open-goods')
          .read<{ item_id: number; quantity: number }[]>('', { sales_order_id, reference_type, reference_id }),

      // The warehouse_id argument is spread last and wins over one inside params, even when the
      // argument is left out. Pass it as an argument and not within params.
      getTransaction: (id?: Id | null, warehouse_id?: Id, params?: AnyRecord, forceFetch = false) =>
        transactions.get(id, { ...params, warehouse_id }, { forceFetch }),
      /**
       * Always asks the server. Each branch may have a note with this number, and a loaded note may have got an invoice
       * meanwhile.
       */
      getTransactionBranched: (displayId: Id, warehouse_id?: Id, params?: AnyRecord) =>
        transactions.get(displayId, { ...params, warehouse_id, branched_id: true }, { forceFetch: true }),
      // The warehouse is taken from the note itself, so the note passed in must have its
      // warehouse_id loaded.
      updateTransactionItemQty: ({ id, warehouse_id }: WsmTransaction, itemId: Id, qty: number) =>
        transactions.at(`${part(id)}/items${part(itemId)}/qty`).update({ qty, warehouse_id }),
      updateTransactionParam: (change: { item: WsmTransaction; param: string; value?: unknown; data?: AnyRecord }) =>
        transactions.updateParam(change.item, change.param, change.value, change.data),
      // Uploads a file with opening stock and then reloads the list of opening notes. The caller
      // gets the answer or the error of the upload after the reload has ended.
      async importOpeningBalance(
        file: Blob,
        params: { warehouse_id?: Id; transaction_date?: string; taken_again?: 1 } = {},
      ) {
        try {
          // An answer with taken_today is marked as silent, which leaves it to the caller to react
          // to it, for example by sending the file again with taken_again.
          const silent = (answer?: Answer) => Boolean(answer?.data?.taken_today)
          return await transactions.send('/import', buildFormData({ file, ...params }), { silent })
        } finally {
          // Stays on the page the user was viewing, or takes the first if no list has been loaded.
          const page = transactions.list.pagination.current_page ?? 1
          // This runs after a failed upload too. Its own error is swallowed, because an error
          // thrown in finally would replace the result or the error of the upload.
          await transactions.refetch({ page, type: 'opening_stock', warehouse_id: params.warehouse_id }).catch(() => {})
        }
      },

      completeRequest: (id: Id) => requests.at(`${part(id)}/complete`).update(),
    }
  },
)
