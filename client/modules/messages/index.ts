/*
 * Adds the mail, SMS and export dialogs to the customer panel as a side effect of being imported,
 * and defines the page that lists SMS messages. Both kinds of panel entry spread the same `mail`
 * and `sms` bases, so icon, order and visibility stay equal between them.
 */
import { messagingApps } from '@contract/messages'
import { defineApp } from '@/core/router/app-module'
import { extendCustomerPanel, type Asking } from '../customers/panel'

const shown = ({ $worksIn }: Asking) => $worksIn(...messagingApps)
const mail = { icon: 'la-paper-plane', order: 40, shown }
const sms = { icon: 'la-sms', order: 50, shown }

extendCustomerPanel({
  actions: [
    {
      ...mail,
      label: 'shared.send_customers_mail',
      size: 'large',
      dialog: () => import('./components/CustomerCompaniesFilterBulkMail.vue'),
    },
    {
      ...sms,
      label: 'shared.send_customers_sms',
      size: 'large',
      dialog: () => import('./components/CustomerBulkSmsFilterForm.vue'),
    },
  ],
  bulk: [
    {
      label: 'shared.export',
      icon: 'la-file-export',
      order: 10,
      // Export spreads neither base, so it depends on this permission alone and not on the
      // messaging apps.
      shown: ({ $can }) => $can('common_export_customers'),
      dialog: () => import('./components/CustomerBulkExportForm.vue'),
    },
    { ...mail, label: 'shared.send_mail', dialog: () => import('./components/CustomerBulkMailForm.vue') },
    { ...sms, label: 'shared.send_sms', dialog: () => import('./components/CustomerBulkSmsForm.vue') },
  ],
})

/** These pages stand in the menu of the shared resources. */
export const messages = defineApp({
  key: 'shared_app',
  name: 'shared.sms_messages',
  icon: 'sms',
  routes: [
    {
      path: '/resources/sms-messages',
      name: 'resources_sms_messages',
      title: 'shared.sms_messages',
      // The page is imported when this function is called, not along with the module.
      page: () => import('./pages/SmsMessagesPage.vue'),
    },
  ],
})
