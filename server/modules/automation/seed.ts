/*
 * Adds two sample events, one that mails staff about a new lead and one that texts a customer
 * about a payment. Both are posted through the API as a member, dated 14 days back.
 */
import { amountVariable, customerPhone } from '@contract/automation'
import type { Seeding } from '../../core/seeding'

const path = 'modules/common/core/events'
const sending = (trigger: string, details: object) => [{ order: 0, trigger, trigger_event: 'send', details }]

/** Switched off, so that nothing is sent unexpectedly once a provider is set up. */
export const sample = async ({ as, daysAgo }: Seeding) => {
  const omar = as('omar', { on: daysAgo(14) })
  await omar.post(path, {
    name: 'Tell sales about new leads',
    active: false,
    trigger: 'crm-lead',
    trigger_event: 'created',
    actions: sending('mail', {
      to: ['mona@demo.example'],
      subject: 'New lead',
      body: 'A new lead is waiting for you.',
    }),
  })
  // The phone number and the amount are the names under which the source of payments offers its
  // values.
  await omar.post(path, {
    name: 'Thank customers for payments',
    active: false,
    trigger: 'scheduled-payment',
    trigger_event: 'completed',
    actions: sending('sms', {
      phone_number: customerPhone,
      subject: 'Payment received',
      content: `Thank you. We have received your payment of ${amountVariable}`,
    }),
  })
}
