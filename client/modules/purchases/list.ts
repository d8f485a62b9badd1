/*
 * Supplies the parts from which the lists of invoices, orders and returns are built: the list
 * state, filters, columns, badges and row actions. Parameters from a link of the debts report are
 * merged into each fetch, where a supplier or branch in the query itself takes precedence. Row
 * actions are hidden without the needed right and disabled when the state of the document rules
 * them out. The two stock actions hand the open goods over to a warehouse form.
 */
import { sumMoney } from '@contract/money'
import { receivingPrefillOf } from '@contract/purchases'
import { hasOpenGoods, transactionRight } from '@contract/stock-transactions'
import { useRoute, useRouter, type LocationQuery } from 'vue-router'
import { branchFilter, choiceFilter, dateRangeFilter, textFilter } from '@/components/filter/catalogue'
import type { Badge, Column } from '@/components/list/columns'
import type { RowAction } from '@/components/list/row-menu'
import { useListPage } from '@/components/list/use-list-page'
import type { AnyRecord } from '@/core/crud'
import { crudOf } from '@/core/store'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { useSettingsStore } from '@/core/stores/settings'
import { moveOpenGoods, openTransactionForm } from '@/modules/warehouses/hand-off'
import { rightTo, warehousesApp, type PurchaseKind } from './kinds'
import { usePmsStore, type PmsDocument } from './store'

/** The parameters with which the report on the ageing of debts opens a list. That report covers all branches. */
export const debtsAskedFor = ({ type }: PurchaseKind, { supplier, payment_due_days }: LocationQuery) =>
  type === 'bounce_invoice' ? {} : { supplier, payment_due_days, branch_id: payment_due_days ? 'all' : undefined }

export const useDocumentList = <Kind extends PurchaseKind>(kind: Kind) => {
  const [store, route] = [usePmsStore(), useRoute()]
  // The parameters last read from this list's own route. A fetch while the page changes still uses
  // them, instead of the query of the next page.
  let asked = {} as ReturnType<typeof debtsAskedFor>
  // While the user leaves the page, the route is already that of the next page.
  const params = () => (route.name === kind.route ? (asked = debtsAskedFor(kind, route.query)) : asked)
  // `||` makes an empty filter value fall back to the link as well. With `?payment_due_days=30`
  // the branch is `all` until the user picks one.
  const fetch = (query: AnyRecord = {}) =>
    crudOf(store, kind.collection).fetch({
      ...query,
      supplier: query.supplier || params().supplier,
      branch_id: query.branch_id || params().branch_id,
    })
  // `payment_due_days` is not merged in `fetch`; it is handed on only through `params`.
  return useListPage(store, kind.collection, { params, actions: { fetch } })
}

export const documentFilters = () => [
  branchFilter(),
  dateRangeFilter(),
  textFilter('supplier', 'shared.name'),
  choiceFilter(
    'paid_status',
    'shared.payment_status',
    ['unpaid', 'partly_paid', 'paid'].map(value => ({ value, label: `pms.payments_${value}` })),
  ),
]

/** What is not owed any more: its own payments, and what else on the supplier's account settles it. */
export const settledOf = ({ paid_amount, covered_amount, currency }: PmsDocument) =>
  sumMoney([paid_amount, covered_amount], currency)

/**
 * The order of the checks matters: a canceled draft shows as canceled, not as a draft.
 */
export const stateBadge = ({ canceled, is_draft }: Pick<PmsDocument, 'canceled' | 'is_draft'>): Badge =>
  canceled
    ? ['shared.canceled', 'danger']
    : is_draft
      ? ['shared.draft', 'warning']
      : ['shared.published_document', 'primary']

export const headColumns: Column<PmsDocument>[] = [
  { key: 'id', title: 'shared.id' },
  { key: 'supplier.name', title: 'shared.supplier' },
  { key: 'start_date', title: 'shared.date', kind: 'date' },
]

export const totalColumn: Column<PmsDocument> = {
  key: 'total',
  title: 'shared.total',
  kind: 'money',
  currency: 'currency',
}

export const statusColumn: Column<PmsDocument> = {
  key: '_status',
  title: 'shared.status',
  // The second badge needs at least one stock transaction. `satisfies Badge` makes TypeScript read
  // the inner array as a pair instead of a list of strings.
  badges: ({ item }) => [
    stateBadge(item),
    ...(item.wsm_transaction_count > 0 ? [['pms.wsm_transaction', 'info'] satisfies Badge] : []),
  ],
}

/** Opens a new receiving note with the goods that have not arrived yet. */
export const useReceiveAction = ({ type }: PurchaseKind): RowAction<PmsDocument & { reference_id?: number | null }> => {
  // `useRouter` works only during the setup of a component, so it is called here and not in `run`,
  // which a click starts later.
  const router = useRouter()
  return {
    label: 'pms.create_purchase_wsm_transaction',
    icon: 'la-dolly',
    shown: () => useTenantStore().$hasApps(warehousesApp) && useAuthStore().$can(transactionRight('receiving_note')),
    // The prefill is built here only to see whether it has lines, so the currency is left out;
    // `run` passes it. A document that has a reference is ruled out even if it has such lines.
    disabled: document => document.canceled || document.reference_id || !receivingPrefillOf(document).items.length,
    run(document) {
      const query = type === 'invoice' ? { hide_invoice_info: 'true' } : undefined
      return openTransactionForm(
        router,
        'receiving_note',
        receivingPrefillOf(document, useSettingsStore().currency),
        query,
      )
    },
  }
}

/** Opens a new note with the goods of a return that have not gone back to the supplier yet. */
export const useGiveBackAction = (): RowAction<PmsDocument> => {
  const router = useRouter()
  return {
    label: 'wsm.transactions_return_note',
    icon: 'la-dolly',
    shown: () => useTenantStore().$hasApps(warehousesApp) && useAuthStore().$can(transactionRight('return_note')),
    // The return must be published and not canceled, and must still have goods to send back.
    disabled: ({ canceled, is_draft, items }) => canceled || is_draft || !hasOpenGoods(items),
    // An id alone does not tell which kind of document the note refers to, so the model name goes
    // with it.
    run: ({ id: reference_id, model_name: reference_type, supplier, items }) =>
      moveOpenGoods(router, 'return_note', { reference_id, reference_type, supplier }, items),
  }
}

export const cancelAction = (kind: PurchaseKind): RowAction<PmsDocument> => ({
  label: 'shared.cancel',
  icon: 'la-times',
  danger: true,
  shown: () => useAuthStore().$can(rightTo(kind, 'update')),
  // Any payment or stock transaction blocks canceling: both numbers must be 0.
  disabled: ({ canceled, paid_amount, wsm_transaction_count }) =>
    canceled || paid_amount > 0 || wsm_transaction_count > 0,
  // Despite its name, `destroy` leaves the row in the list, marked as canceled, as the test for
  // invoices checks. The empty `catch` keeps a failure from becoming an unhandled rejection.
  run: ({ id }) =>
    crudOf(usePmsStore(), kind.collection)
      .destroy(id)
      .catch(() => {}),
})
