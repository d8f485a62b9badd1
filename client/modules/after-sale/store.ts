/*
 * Builds the after-sale store, with a collection for each kind of record and some actions that go
 * beyond plain lists. The repair of a service order has no collection of its own: it is read and
 * changed through paths below the collection of service orders. Its changes share one helper that
 * unwraps the reply, so callers get the repair itself. The record types are passed on too, so
 * pages can import them together with the store.
 */
import type { AfsCodedDevice, AfsServiceContract } from '@server/modules/after-sale/contract-record'
import type { AfsInquiry } from '@server/modules/after-sale/inquiries'
import type { AfsRepairSpareItem, AfsServiceRepair } from '@server/modules/after-sale/repairs'
import type { AfsReading, AfsServiceRequest } from '@server/modules/after-sale/request-record'
import type { AfsDatedRequest } from '@server/modules/after-sale/waiting'
import type {
  AfsConsumptionCost,
  AfsCoverageType,
  AfsFault,
  AfsServiceType,
  AfsVisitCategory,
} from '@server/modules/after-sale/setup'
import type { AnyRecord, Id } from '@/core/crud'
import { buildFormData } from '@/core/http'
import { appStore, collection } from '@/core/store'

export type {
  AfsCodedDevice,
  AfsConsumptionCost,
  AfsCoverageType,
  AfsDatedRequest,
  AfsInquiry,
  AfsReading,
  AfsRepairSpareItem,
  AfsServiceContract,
  AfsServiceRepair,
}

/** Only a single service order is answered with its contract. */
export type AfsServiceOrder = AfsServiceRequest & { contract?: AfsServiceContract | null }

/**
 * Some collections live below the service orders instead of at a path of their own: 'faults' gives
 * /after-sale-services/faults.
 */
const below = (path: string) => ({ path: `/after-sale-services/${path}` })

export const useAfsStore = appStore(
  'afs',
  'modules/afs',
  {
    service_contracts: collection<AfsServiceContract>(),
    after_sale_services: collection<AfsServiceOrder>(),
    after_sale_services_types: collection<AfsServiceType>(below('types')).named(
      'AfterSaleServiceType',
      'AfterSaleServiceTypes',
    ),
    afs_consumption_costs: collection<AfsConsumptionCost>({ ...below('consumption-costs'), cached: true }),
    afs_coverage_types: collection<AfsCoverageType>({ path: '/service-contracts/coverage-types', cached: true }),
    after_sale_services_faults: collection<AfsFault>(below('faults')).named(
      'AfterSaleServiceFault',
      'AfterSaleServiceFaults',
    ),
    inquiries: collection<AfsInquiry>(),
    scheduled_requests: collection<AfsDatedRequest>(below('scheduled-requests')),
    delayed_requests: collection<AfsDatedRequest>(below('delayed-requests')),
    visit_categories: collection<AfsVisitCategory>(below('visit-categories')).named(
      'AfsVisitCategory',
      'AfsVisitCategories',
    ),
  },
  ({ service_contracts, after_sale_services }) => {
    // Without a part this is the repair itself, such as /repair/7. With '/order-parts' it becomes
    // /repair/7/order-parts.
    const repairOf = (id: Id, part = '') => `/repair/${id}${part}`
    // The reply wraps the repair in data, and only the inside is returned. A failed request
    // rejects here, and the error goes on to the caller.
    const changed = async (id: Id, part: string, payload?: unknown): Promise<AfsServiceRepair> =>
      (await after_sale_services.send<{ data: AfsServiceRepair }>(repairOf(id, part), payload)).data
    return {
      // Invoices and other service orders change these records, so they are never taken from memory.
      getServiceContract: (id?: Id | null) => service_contracts.get(id, {}, { forceFetch: true }),
      getAfterSaleService: (id?: Id | null) => after_sale_services.get(id, {}, { forceFetch: true }),
      importAfsContracts: (file: Blob, extra?: AnyRecord) => service_contracts.importFile(file, extra),
      // Sends only the flag, to a path of its own, so the other fields of the order are not part
      // of the change.
      updateRepairedStatus: ({ id, repaired }: { id: Id; repaired: boolean }) =>
        after_sale_services.at(`/${id}/repaired`).update({ repaired }),

      getAfterSaleServiceRepair: (id: Id) => after_sale_services.read<AfsServiceRepair>(repairOf(id)),
      // The id chooses the path and also stays in the payload, which is sent as form data.
      updateAfterSaleServiceRepair: (payload: AnyRecord & { id: Id }) =>
        changed(payload.id, '', buildFormData(payload)),
      // Both ids go into the path: item 4 of service 7 is asked for at /repair/7/consumption/4.
      // The prefix and the unit code go along as parameters.
      getRepairSpareItemPerviousConsumption: (itemId: Id, serviceId: Id, prefix?: string | null, unit_code?: string) =>
        after_sale_services.read<{ amount: number }>(repairOf(serviceId, `/consumption/${itemId}`), {
          prefix,
          unit_code,
        }),
      // Ordering and receiving send no payload, so the id in the path is all that the caller has
      // to give. Both return the changed repair.
      orderRepairParts: (id: Id) => changed(id, '/order-parts'),
      receiveRepairParts: (id: Id) => changed(id, '/receive-parts'),
    }
  },
)
