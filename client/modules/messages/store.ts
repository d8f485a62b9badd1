/*
 * Holds the list of SMS messages and sends bulk SMS to customers, either directly or by a filter.
 */
import type { SmsMessage } from '@server/modules/messages/sms'
import type { AnyRecord } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { SmsMessage }

export const useCommonSmsStore = appStore(
  'common-sms',
  'modules/common/sms',
  { sms_messages: collection<SmsMessage>({ path: '/messages' }) },
  (_lists, store) => ({
    sendCustomerBulkSms: (payload: AnyRecord) => store.send('/customers/bulk-sms', payload),
    sendCustomerBulkSmsFilter: (payload: AnyRecord) => store.send('/customers/bulk-sms/filter', payload),
    // Shares its path with the filtered sending above, but reads a number instead of sending.
    getCustomerBulkSmsFilter: (params?: AnyRecord) => store.read<number>('/customers/bulk-sms/filter', params),
  }),
)
