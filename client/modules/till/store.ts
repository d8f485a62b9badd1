import type { PosOrderStatus } from '@contract/till'
import type { Customer } from '@server/modules/customers/record'
import type { Item, ItemCategory } from '@server/modules/items/record'
import type { PosDevice, PosOrder, PosSession } from '@server/modules/till/record'
import { computed, ref, type Ref } from 'vue'
import { payloadOf, type AnyRecord, type Id, type Pagination } from '@/core/crud'
import { appStore, collection } from '@/core/store'
import { useBranchStore } from '@/core/stores/branch'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { addItem, openSheets } from './sheets'

export type { PosDevice, PosOrder, PosSession }

export interface PosExplorerList<Row = AnyRecord> {
  loading: boolean
  data: Row[]
  pagination?: Pagination
  /** The filter with which the list was last loaded. */
  filter?: AnyRecord
  /** When this changes, the list is loaded again from its first page. */
  infiniteLoadingId: number
}

interface PosStock {
  item_id: number
  stock: number
}

const explorerList = <Row>(): PosExplorerList<Row> => ({ loading: false, data: [], infiniteLoadingId: Date.now() })

const operatorState = () => ({
  session: undefined as PosSession | undefined,
  searchType: 'items' as 'items' | 'orders' | 'clients',
  items: explorerList<Item>(),
  categories: explorerList<ItemCategory>(),
  subcategories: explorerList<ItemCategory>(),
  orders: explorerList<PosOrder>(),
  clients: explorerList<Customer>(),
  /** The stock at this counter for the items that were shown. Items without stock control are missing here. */
  stock: {} as Record<Id, number>,
  ...openSheets(),
})

export const usePosStore = appStore(
  'pos',
  'modules/pos',
  { orders: collection<PosOrder>(), devices: collection<PosDevice>(), sessions: collection<PosSession>() },
  ({ orders, sessions }) => {
    /** Kept when the user leaves the page or ends his session, so that he finds his cart again. */
    const operator = ref(operatorState()) as Ref<ReturnType<typeof operatorState>>
    // The list shows the orders of one branch, so it is emptied when the user changes the branch, on any page.
    useBranchStore().onBranchChange(() => {
      operator.value.orders = { ...explorerList(), filter: operator.value.orders.filter }
    })
    const renewCustomer = (customer: Customer) => {
      const { clients, sheets } = operator.value
      for (const known of [...clients.data, ...Object.values(sheets).map(sheet => sheet.customer)])
        if (known?.id === customer.id) Object.assign(known, customer)
    }
    // The driver goes to the address that the cart knows, and that may be corrected on any page.
    useSharedResourcesStore().$onAction(({ name, after }) => {
      if (name === 'updateCustomer') after(renewCustomer)
    })
    const activeOperatorSheet = computed(() => operator.value.sheets[operator.value.selectedSheet])
    return {
      operator,
      activeOperatorSheet,
      addItemToActiveSheet: (item: Item) => activeOperatorSheet.value && addItem(activeOperatorSheet.value, item),

      countStock: async (itemIds: Id[]) => {
        if (!itemIds.length) return
        const left = await sessions.read<PosStock[]>('/current/stock', { item_ids: itemIds }).catch(() => undefined)
        if (!left) return
        const { stock } = operator.value
        for (const id of itemIds) delete stock[id]
        for (const { item_id, stock: count } of left) stock[item_id] = count
      },

      fetchOrdersChanges: (params: AnyRecord) => orders.read<PosOrder[]>('/changes', params),
      /** Resolves with the changed order. The list does not change. */
      updateOrderStatus: async (id: Id, status: PosOrderStatus): Promise<PosOrder> => {
        const below = `${id}/status`
        return payloadOf((await orders.client.put(`${orders.address}/${below}`, { id: below, status })).data)
      },
      getCurrentSession: () => sessions.read<PosSession | null>('/current'),
      startSession: (payload: { device_id: Id }) => sessions.at('/start').store(payload),
      endSession: () => sessions.at('/end').store({}),
    }
  },
)
