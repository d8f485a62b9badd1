/*
 * Tests automation events through the API: the owner defines an event, something happens in
 * another module, and the test looks at what reached the provider. The helpers build valid
 * actions, and a test overrides just the details it is about. Reading the sent messages also
 * empties the list, so each expectation covers what came since the previous reading.
 */
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { salesTeam } from '../../testing/crm'
import { provider } from '../../testing/outbox'
import { splitOff } from '../payments'
import { scheduledPayments } from '../payments/tables'

const path = 'modules/common/core/events'
const installments = 'modules/common/sales/scheduled-payments'

const action = (trigger: string, details: object) => ({ order: 0, trigger, trigger_event: 'send', details })
const mail = (details = {}) => action('mail', { to: ['sales@x.example'], subject: 'New', body: 'A <lead>', ...details })
/**
 * The default receiver is a key that payments offer and leads do not, so the same action is valid
 * in one test and wrong in another.
 */
const sms = (details = {}) =>
  action('sms', { phone_number: '@@customer-phone_number', subject: 'Paid', content: 'Got {{amount}}', ...details })
const onLead = (...actions: object[]) => ({ name: 'Leads', trigger: 'crm-lead', trigger_event: 'created', actions })

test('only administrators define events, and only such as can be carried out', async () => {
  const { owner, mona } = await salesTeam()
  expect((await mona.post(path, onLead(mail()))).status).toBe(403)
  // Each event has exactly one wrong field, because the comparison below also fails on a second
  // error. Actions are counted from 0, so "actions.1" is the one after the valid mail.
  const wrong: [object, string][] = [
    [onLead(), 'actions'],
    [{ ...onLead(mail()), trigger_event: 'completed' }, 'trigger_event'],
    [onLead(mail(), { order: 0 }), 'actions.1.trigger'],
    [onLead(mail({ to: [''] })), 'actions.0.to'],
    [onLead(mail({ bcc: ['a@x.example\nTo: b@x.example'] })), 'actions.0.bcc'],
    [onLead(sms()), 'actions.0.phone_number'],
    [onLead(action('member-whatsapp', { chat: { id: '1', name: 'Mona' }, is_phone_number: true })), 'actions.0.chat'],
  ]
  for (const [event, field] of wrong) expect(Object.keys((await owner.post(path, event)).body.errors)).toEqual([field])

  // Details come back as they were given: an unknown field stays, and the number keeps its spaces,
  // since it is converted only when the SMS is sent.
  const kept = [{ ...mail(), note: 'kept' }, sms({ phone_number: '0100 200 3000' })]
  expect((await owner.post(path, onLead(...kept))).body.data.actions).toEqual(kept)
})

test('a new lead sets the active events off, and an action that fails is seen and undoes nothing', async () => {
  const { here, owner } = await salesTeam()
  // The number has a valid form, so the event can be saved, and the action fails only when it
  // runs, because no WhatsApp is connected. It stands before the mail to show that the next action
  // is still carried out.
  const unpaired = action('member-whatsapp', { chat: '+201002003000', is_phone_number: true, content: 'Hi' })
  const { id } = (await owner.post(path, onLead(unpaired, mail({ cc: ['a@x.example', '', 'b@x.example'] })))).body.data
  await owner.post(path, { ...onLead(mail({ subject: 'Off' })), active: false })
  const sent = provider(here, 'mail')

  const lead = { company: 'Lotus', referral: 'Google', contacts: [{ name: 'Nadia', contact_phone: '+201140001200' }] }
  const made = (await owner.post('modules/crm/leads', lead)).body.data
  // Changing the lead must not set off an event that waits for its creation. The single mail
  // expected below proves this, and also that the inactive event stayed silent.
  expect((await owner.put(`modules/crm/leads/${made.id}`, { notes: 'Called' })).status).toBe(200)
  expect(await sent()).toMatchObject([
    {
      to: 'sales@x.example',
      body: '<div dir="auto">A &#60;lead&#62;</div>',
      envelope: { cc: 'a@x.example, b@x.example' },
    },
  ])
  // The failure shows in the event itself, while the request that created the lead succeeded.
  expect((await owner.get(`${path}/${id}`)).body.data).toMatchObject({
    last_run: { status: 'fail' },
    last_failure: { error: expect.stringContaining('WhatsApp') },
  })
})

test('each payment that comes in sends one SMS with the money paid', async () => {
  const { here, owner, customer } = await salesTeam()
  const event = { name: 'Thanks', trigger: 'scheduled-payment', trigger_event: 'completed', actions: [sms()] }
  await owner.post(path, event)
  const sent = provider(here, 'sms')
  const texts = async () => (await sent()).map(({ to, body }) => `${to} ${body}`)

  const item = (await owner.post('modules/common/resources/items', { name: 'Desk', price: 5000 })).body.data
  const items = [{ itemizable_type: modelClass.item, itemizable_id: item.id, quantity: 1, currency_price: 5000 }]
  const contacts = [{ name: 'Nadia', contact_phone: '+201150000001' }]
  const sale = { customer_id: await customer('Lotus', undefined, { contacts }), items }
  const sell = async (more = {}) =>
    (await owner.post('modules/common/resources/sales-orders', { ...sale, ...more })).body.data
  const payable = { payable_type: modelClass.salesOrder, payable_id: (await sell({ payment_type: 'installment' })).id }
  const payments = [{ amount: 1250.5, pay_at: new Date() }]
  const [{ id }] = (await owner.post(`${installments}/bulk`, { ...payable, payments })).body.data
  // A planned payment is not money yet, so nothing is sent.
  expect(await texts()).toEqual([])

  // The message names what was really paid: 1250.50 less the discount of 50 is 1,200.50.
  await owner.put(`${installments}/${id}`, { status: 'completed', discount: 50 })
  expect(await texts()).toEqual(['+201150000001 Got 1,200.50 EGP'])

  // The payment is already completed. Neither a new note nor splitting 1000 off it brings in money
  // again, so no further SMS may follow.
  await owner.put(`${installments}/${id}`, { notes: 'By hand' })
  await asOwner(here, async context => splitOff(context, (await context.db.select().from(scheduledPayments))[0], 1000))
  expect(await texts()).toEqual([])

  // Without instalments, the sale counts as paid at once and in full: one desk at 5000.
  await sell()
  expect(await texts()).toEqual(['+201150000001 Got 5,000.00 EGP'])
  expect((await owner.get('modules/common/sms/messages')).body.data[0]).toMatchObject({
    status: 'completed',
    customer: { company_name: 'Lotus' },
  })
})

test('an employee who comes or leaves sets off what waits for it', async () => {
  const { here, owner } = await salesTeam()
  for (const trigger_event of ['checked_in', 'checked_out']) {
    // The subject repeats the trigger event, so a mail tells which of the two events sent it.
    const actions = [mail({ subject: trigger_event })]
    await owner.post(path, { name: 'Door', trigger: 'hr-employee-attendance', trigger_event, actions })
  }
  const sent = provider(here, 'mail')
  const hr = 'modules/human-resources'
  const employee_id = (await owner.post(`${hr}/employees/settings`, { name: 'Karim' })).body.data.id
  // Checking in has to come before checking out. Exactly one mail after each step shows that the
  // other event was not set off.
  for (const [way, subject] of [
    ['in', 'checked_in'],
    ['out', 'checked_out'],
  ]) {
    expect((await owner.post(`${hr}/attendances/check-${way}`, { employee_id })).status).toBe(200)
    expect(await sent()).toMatchObject([{ subject }])
  }
})
