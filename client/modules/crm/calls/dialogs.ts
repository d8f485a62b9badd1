import type { GeoPoint } from '@server/core/places'
import { inject, type InjectionKey } from 'vue'
import type { AnyRecord, Id } from '@/core/crud'
import type { OrderOpening } from '@/modules/sales/order-form'

/** A customer in the form of lists and pickers. */
export type NamedCustomer = { id: number; company_name: string }

export interface CallOpening {
  /** The customer of a new call, or his id. */
  customer?: NamedCustomer | number | null
  /** Initial values for the form, such as `duration` or `link_call_log_id`. */
  presets?: AnyRecord
  /** The position of a visit. Without it, the device is asked when the visit is saved. */
  location?: GeoPoint
  /** A lead whose notes and tags the new call gets. */
  lead?: { id?: Id; notes?: string | null; tags?: { id: Id; name: string }[] }
}

/** The functions that open the dialogs of `CrmDialogs`. */
export interface CrmOpeners {
  openCall(id?: Id | null, opening?: CallOpening): void
  openCustomer(id?: Id | null, defaults?: AnyRecord): void
  openCustomerCalls(customer?: NamedCustomer | number | null): Promise<void>
  openOrder(id?: Id | null, opening?: OrderOpening): void
  openComments(id: Id): void
  openCatalogue(id: Id): void
}

export const openersKey: InjectionKey<CrmOpeners> = Symbol('CRM dialogs')

/** For components inside `CrmDialogs`. */
export const useCrmDialogs = () => inject(openersKey)!
