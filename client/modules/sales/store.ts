/*
 * Sets up the store for sales offers and subscriptions as two collections, and adds the requests
 * that do not fit these. Installments and the cash box are reached through paths of the store
 * itself, while group items and the active offers of an item go through the path of the offers.
 * Callers have to keep the results of the installment calls themselves.
 */
import type { Installment } from '@server/modules/payments/record'
import type { CashBox } from '@server/modules/sales/cash-box'
import type { ActiveOffer, SalesOffer } from '@server/modules/sales/offers'
import type { SalesSubscription } from '@server/modules/sales/record'
import type { AnyRecord, Fetched, Id } from '@/core/crud'
import { appStore, collection } from '@/core/store'
import type { ScheduledPayment } from './installments'

/**
 * Lets components take these types from the store instead of from the server's modules.
 */
export type { ActiveOffer, SalesOffer, SalesSubscription }

/** A group in the form. If it is not stored yet, its id is a string. */
export type OfferGroup = Pick<SalesOffer['groups'][number], 'name' | 'target' | 'slices'> & {
  id: Id
  /**
   * A group needs only the id and the name of its items.
   */
  items: { id: number; name: string }[]
}

export const useCommonSalesStore = appStore(
  'common-sales',
  'modules/common/sales',
  {
    offers: collection<SalesOffer>().named('SalesOffer', 'SalesOffers'),
    subscriptions: collection<SalesSubscription>().named('SalesSubscription', 'SalesSubscriptions'),
  },
  ({ offers }, store) => {
    // The component that shows installments keeps them; the store does not.
    const installments = (suffix = '') => store.at(`/scheduled-payments${suffix}`)
    // The id of the group is part of the path, so a group has to be stored before items can be
    // added or removed.
    const groupItems = (group: Id) => offers.at(`/groups/${group}/items`)
    // Passed when items are added or removed, since those requests concern a group's items and not
    // whole offers.
    const unkept = { crudUpdate: false }

    return {
      getCashBox: (currency: string | null, of_branch?: number) =>
        store.at('/cash-box').read<CashBox>('', { currency, of_branch }),
      // The casts in these calls only inform the type checker. Nothing compares the answer with
      // the type at run time.
      fetchScheduledPayments: (params: AnyRecord) => installments().fetch(params) as Promise<Fetched<Installment[]>>,
      storeScheduledPayment: (body: AnyRecord) => installments().store(body) as Promise<Installment>,
      // Unlike the single call above, this one and the bulk one answer with a list of
      // installments.
      storeScheduledPaymentMulti: (body: AnyRecord) => installments('/multi').store(body) as Promise<Installment[]>,
      storeScheduledPaymentBulk: (body: AnyRecord) => installments('/bulk').store(body) as Promise<Installment[]>,
      updateScheduledPayment: (body: AnyRecord) => installments().update(body) as Promise<Installment>,
      // Takes the payment and not just its id, because its `version` is sent along. The user is
      // asked first unless the caller passes `confirm: false`.
      deleteScheduledPayment: ({ id, version }: ScheduledPayment, { confirm = true } = {}) =>
        installments().destroy(id, confirm, {}, { version }),

      fetchSalesOfferGroupItems: (group: Id, params?: AnyRecord) => groupItems(group).fetch(params, true),
      storeSalesOfferGroupItem: (group: Id, body: { item_ids: number[] }) => groupItems(group).store(body, unkept),
      // Here the confirmation is fixed, so callers cannot skip it.
      deleteSalesOfferGroupItem: (group: Id, item: Id) => groupItems(group).destroy(item, true, unkept),
      /** Offers over a whole period also count what the customer of `sale` has bought with other orders. */
      getItemActiveSalesOffers: (
        item: Id,
        quantity: number,
        amount: number,
        sale?: { customer_id?: number; order_id?: number },
      ) => offers.read<ActiveOffer[]>(`/item-offers/${item}`, { quantity, amount, ...sale }),
    }
  },
)
