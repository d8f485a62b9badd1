/*
 * Builds one store for records that concern the whole system, with every collection under a shared
 * base path. Approval cycles name a path of their own, while the other collections give none.
 */
import type { ApprovalCycle } from '@server/modules/approvals/cycles'
import type { Audit } from '@server/modules/audits'
import type { EventTrigger } from '@server/modules/automation'
import type { ExportOrder } from '@server/modules/export-orders'
import type { TransactionChain } from '@server/modules/sales/chains'
import { appStore, collection } from '@/core/store'

/**
 * Passed on so that users of the store can import the type from here.
 */
export type { Audit }

/** Tools for the records of all apps: events, history, approvals and exports. */
export const useCommonCoreStore = appStore('common-core', 'modules/common/core', {
  events: collection<EventTrigger>(),
  audits: collection<Audit>(),
  export_orders: collection<ExportOrder>(),
  transaction_chains: collection<TransactionChain>(),
  approval_cycles: collection<ApprovalCycle>({ path: '/approval/cycles' }),
})
