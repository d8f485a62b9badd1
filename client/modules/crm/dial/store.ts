/*
 * The call logs as a store part, without actions of its own.
 */
import type { CrmCallLog } from '@server/modules/call-logs'
import { collection, storePart } from '@/core/store'

export type { CrmCallLog }

export const callLogsPart = storePart({ call_logs: collection<CrmCallLog>() })
