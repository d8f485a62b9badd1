import type { GeoPoint } from '@server/core/places'
import { inject, type InjectionKey } from 'vue'
import type { AnyRecord, Id } from '@/core/crud'
import type { OrderOpening } from '@/modules/sales/order-form'

/** A customer as lists and pickers hold him. */
export type NamedCustomer = { id: number; company_name: string }

export interface CallOpening {
  /** Whom a new call is with: the customer, or his id. */
  customer?: NamedCustomer | number | null
  /** Values of the form, as `duration` or `link_call_log_id`. */
  presets?: AnyRecord
  /** Where a visit takes place; without it the device is asked when the visit is saved. */
  location?: GeoPoint
  /** The lead whose notes and tags a new call begins with. */
  lead?: { id?: Id; notes?: string | null; tags?: { id: Id; name: string }[] }
}

/** What `CrmDialogs` opens. */
export interface CrmOpeners {
  openCall(id?: Id | null, opening?: CallOpening): void
  openCustomer(id?: Id | null, defaults?: AnyRecord): void
  openCustomerCalls(customer?: NamedCustomer | number | null): Promise<void>
  openOrder(id?: Id | null, opening?: OrderOpening): void
  openComments(id: Id): void
  openCatalogue(id: Id): void
}

export const openersKey: InjectionKey<CrmOpeners> = Symbol('CRM dialogs')

/** For what stands inside `CrmDialogs`. */
export const useCrmDialogs = () => inject(openersKey)!
