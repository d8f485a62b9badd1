import type { AppKey } from '@contract/apps'
import { modelClass, type ModelClass } from '@contract/models'
import { numberOrZero } from '@contract/values'
import type { Component } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { lazyComponent } from '@/core/helpers/lazy'
import { useTenantStore } from '@/core/stores/tenant'
import type { LineDefaults, OrderLine } from './order-lines'

/** What the pickers can read from the order: its terms and the record for which it is made. */
export interface LinkedOrder extends LineDefaults {
  saleable_type?: string | null
  saleable_id?: number | null
}

/**
 * A kind of record that a line can sell instead of a catalog item. The server describes the same kind with
 * `defineLinkable`.
 */
interface OrderLink {
  type: ModelClass
  label: string
  /** The kind is offered only to companies with this app. */
  app: AppKey
  /** A component that takes `modelValue` and `disabled`, and emits the chosen record, which has a `price`. */
  picker: Component
  attributes?: (order: LinkedOrder) => AnyRecord
  nameOf: (record: AnyRecord) => string
  /** The largest quantity that a line can sell of its record. */
  most?: (line: OrderLine) => number | undefined
}

/** Each app that sells something else adds its kind here. The pickers are loaded only when needed. */
const orderLinks: OrderLink[] = [
  {
    type: modelClass.hmsReservationTrip,
    label: 'shared.soi_link_hms_reservation_trip',
    app: 'hms',
    picker: lazyComponent(() => import('@/modules/hotels/components/HmsReservationTripSelect.vue')),
    attributes: ({ saleable_type, saleable_id }) => ({ saleableType: saleable_type, saleableId: saleable_id }),
    nameOf: ({ id, reservation_id, name }) => name || `(${reservation_id}) #${id}`,
  },
  {
    type: modelClass.realEstateItem,
    label: 'shared.soi_link_real_estate_item',
    app: 'real_estates',
    picker: lazyComponent(() => import('@/modules/real-estates/components/SalesOrderRealEstateItemSelect.vue')),
    attributes: () => ({ hasStock: true }),
    nameOf: ({ id, code }) => code || `Item #${id}`,
    /** The free stock plus the quantity that the stored line has already taken. */
    most: ({ itemizable, original_quantity }) =>
      itemizable ? numberOrZero(itemizable.stock) + numberOrZero(original_quantity) : undefined,
  },
]

export const offeredLinks = () => orderLinks.filter(({ app }) => useTenantStore().$hasApps(app))

/** The kind of record that a line sells. Undefined if the record was deleted; the line is then a typed one. */
export const linkOfLine = ({ itemizable_type, itemizable_id, itemizable }: OrderLine) =>
  itemizable_id && !itemizable ? undefined : orderLinks.find(({ type }) => type === itemizable_type)
