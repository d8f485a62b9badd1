/*
 * Fills a sample company with quotations in different stages, mostly through the same requests
 * that the screens would send, made as particular members and on past dates. Rights, settings,
 * named records, a letter and an approval cycle come first, because the quotations made afterwards
 * build on them. The loop then writes one quotation per row of `offers`, moves it to its stage and
 * approves it as often as the row says. The sample items, projects and the four members named here
 * must exist before it runs.
 */
import { modelClass } from '@contract/models'
import { quotationGroups } from '@contract/quotations'
import { like } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { cyclesPath } from '../approvals/cycles'
import { notifications } from '../common/tables'
import { items } from '../items/tables'
import { projectsPath } from '../projects'
import { quotationsPath } from './quotations'

const reasons = ['Price too high', 'Delivery takes too long', 'تم الشراء من منافس']
const tags = ['Tender', 'Renewal']

/** How many days ago it was written, its stage and status, and how many people have approved it. */
const offers = [
  [300, 'approve', 'completed', 2],
  [255, 'approve', 'accepted', 2],
  [210, 'approve', 'refused', 2],
  [170, 'pricing', 'refused', 0],
  [130, 'approve', 'accepted', 2],
  [100, 'approve', 'refused', 2],
  [60, 'approve', 'probable', 2],
  [40, 'approve', 'probable', 2],
  [21, 'approve', 'pending', 1],
  [9, 'pricing', 'waiting', 0],
  [5, 'create', 'pending', 0],
  [0, 'create', 'pending', 0],
  [0, 'create', 'refused', 0],
] as const

/** What the projects need, and each item's share of the price. */
const fitOuts = [
  { 'DSK-14': 0.45, 'CHR-ER': 0.35, 'MON-24': 0.2 },
  { 'CHR-ER': 0.6, 'DSK-14': 0.3, 'SRV-IN': 0.1 },
  { 'LAP-14': 0.65, 'MON-24': 0.25, 'KBD-01': 0.1 },
]

const terms = {
  en: 'Prices hold for 30 days. Delivery within two weeks of the order.',
  ar: 'الأسعار سارية لمدة 30 يومًا. التسليم خلال أسبوعين من تاريخ الطلب.',
}

/**
 * A placeholder in the letter that names the value to print by its path. The options are
 * percent-encoded before `btoa`, which throws on characters outside Latin-1; the default `{}`
 * becomes `%7B%7D` and is then encoded.
 */
const tag = (path: string, label: string, type = 'text', options = {}) =>
  `<span class="ptv tmce-ac-tag mceNonEditable" data-datatype="${type}" data-path="${path}"
    data-options="${btoa(encodeURIComponent(JSON.stringify(options)))}">${label}</span>`

const printed = ['index', 'name', 'quantity', 'price', 'discount_amount', 'tax_amount', 'total_price']

const letter = `<div dir="ltr"><h2>Quotation No. ${tag('id', 'ID')}</h2>
  <p>Dear ${tag('primary_contact.name', 'Contact Name')},</p>
  <p>We are pleased to offer ${tag('client_name', 'Customer Name')} the following:</p>
  <p>${tag('items', 'Items', 'table', { params: printed, active_params: printed })}</p>
  <p><strong>Total: ${tag('total', 'Total')} ${tag('currency', 'Currency')}</strong></p>
  <p>${tag('terms.en', 'Terms')}</p>
  <p>${tag('member.name', 'Member Name')}</p>
  <p>${tag('signature', 'Signature', 'file')}</p></div>`

export const sample = async ({ db, as, grant, memberId, daysAgo, random }: Seeding) => {
  await grant('karim', { quotations: [] })
  // Mona needs both stage rights because the loop below moves quotations to pricing and to
  // approval in her name.
  await grant('mona', { quotations: ['quotations_quotation_stage_pricing', 'quotations_quotation_stage_approve'] })
  await as('omar').post('modules/settings', { group: 'shared', key: 'enable_quotation_staging', value: true })
  for (const [group, names] of [
    [quotationGroups.refuse_reason, reasons],
    [quotationGroups.tag, tags],
  ] as const)
    for (const name of names) await as('omar').post('modules/common/resources/named-records', { group, name })

  const template = { name: 'Quotation Letter', target: 'crm-customer-quotation', content: letter }
  await as('omar').post('modules/common/printable-templates', template)

  // In the order in which they approve. The cycle and the loop below both read this list, so the
  // two can't disagree.
  const approvers = ['mona', 'omar'] as const
  // Dated 330 days ago, before the oldest quotation, which is 300 days old.
  await as('omar', { on: daysAgo(330) }).post(cyclesPath, {
    title: 'Sales manager, then general manager',
    target: modelClass.customerQuotation,
    is_multiple: true,
    method: 'order',
    approvers: [{ approver_id: await memberId(approvers[0]) }, { approver_id: await memberId(approvers[1]) }],
  })

  const catalog = new Map((await db.select().from(items)).map(item => [item.code, item]))
  const sellers = ['karim', 'sara'] as const
  const projectsOf = []
  // One list of projects per seller, in the order of `sellers`, so that the same index picks a
  // seller and that seller's projects.
  for (const seller of sellers) projectsOf.push((await as(seller).get(projectsPath)).reverse())

  // Counted apart from the index so that refused quotations go through the reasons in turn. Four
  // are refused and there are three reasons, so the last one gets the first reason again.
  let refusals = 0
  for (const [index, [age, stage, status, approvals]] of offers.entries()) {
    // Even rows belong to the first seller and odd rows to the second, each taking the next
    // project: row 5 gets the second seller's third project. When a seller has no more projects
    // this is undefined, and the offer goes to the walk-in client.
    const project = projectsOf[index % 2][Math.floor(index / 2)]
    const discount_value = (index % 3) * 5
    const worth = (project?.expected_finish_amount ?? 70_000) * (0.94 + random() * 0.1)
    // Takes 14% tax and the discount back out of the wanted total, to get the sum of the lines
    // before both. A worth of 114,000 with a 10% discount gives 100,000 after the tax is removed
    // and about 111,111 before the discount.
    const beforeTerms = worth / 1.14 / (1 - discount_value / 100)
    // Below 100,000 only the first two fit-outs are used; the one with `LAP-14` is kept for larger
    // offers.
    const lines = Object.entries(fitOuts[beforeTerms < 100_000 ? index % 2 : index % 3]).map(([code, share]) => {
      const { id: item_id, name, description, price, cost } = catalog.get(code)!
      // Rounded to whole pieces and at least one, so the lines only come near the wanted worth. A
      // share of 0.45 in 100,000 at a price of 14,000 is 3.2, so 3 pieces.
      const quantity = Math.max(1, Math.round((beforeTerms * share) / price))
      return { item_id, name, code, description, price, cost, quantity, tax_value: 14, discount_value }
    })
    const walkIn = {
      is_customer: false,
      client_name: 'Lotus Language School',
      client_address: 'Heliopolis, Cairo',
      contacts: [{ name: 'Dina Samir', contact_phone: '+201155503317', email: 'dina@lotus-school.example' }],
    }
    // The price is sent as 0 beside the priced lines. The due date is 30 days after the writing,
    // so for an offer 5 days old it lies 25 days ahead. Every fourth row gets a tag, the two tags
    // taking turns.
    const { id, approval } = await as(sellers[index % 2], { on: daysAgo(age, 12) }).post(quotationsPath, {
      ...(project ? { project_id: project.id, customer_id: project.customer_id, contacts: project.contacts } : walkIn),
      type: 'items',
      items: lines,
      price: 0,
      currency: 'EGP',
      tax_type: 'percentage',
      tax_value: 14,
      discount_type: index % 3 ? 'percentage' : 'no',
      discount_value,
      status,
      due_date: daysAgo(age - 30),
      terms,
      refuse_reason: status === 'refused' ? reasons[refusals++ % reasons.length] : null,
      tag: index % 4 ? null : tags[index % 8 ? 1 : 0],
    })
    // One day after the writing. For offers of today this would be tomorrow, but those stay in the
    // first stage without approvals, so it isn't used for them.
    const later = { on: daysAgo(age - 1) }
    if (stage !== 'create') await as('mona', later).put(`${quotationsPath}/${id}/stage`, { stage })
    // Takes approvers from the start of the list, as the cycle goes in order: one approval is
    // Mona's and leaves the request waiting for Omar.
    for (const approver of approvers.slice(0, approvals))
      await as(approver, later).put(`modules/common/resources/approvals/${approval.id}/approve`)
  }
  // Old requests and approvals are not news, so their notifications are deleted.
  await db.delete(notifications).where(like(notifications.action, '%CrmCustomerQuotationNotification%'))
}
