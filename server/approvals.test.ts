import { allPermissionKeys, appRegistry } from '@contract/apps'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { kindOf } from './core/columns'
import { approvable } from './modules/approvals/agreement'
import { cashExpenses } from './modules/expenses/tables'
import { actionPlans } from './modules/plans/tables'
import { attendanceOrders, loanOrders } from './modules/people/tables'
import { orders } from './modules/production/tables'
import { purchaseRequests } from './modules/purchases/tables'
import { stays } from './modules/hotels/tables'
import { company } from './testing/suite'
import { upload } from './testing/spreadsheets'

const here = await company()
const { owner, member, visitor, database, tenant } = here
/** A member who may do everything but is not the owner makes all records. Another one, who works with tasks alone, approves them. */
const maker = await member({ apps: Object.values(appRegistry).map(({ key }) => key), keys: allPermissionKeys })
const boss = await member({ apps: ['task-management'] })
const approvers_ids = [boss.id]
/** An outside program with all rights. Its records are the owner's. */
const program = await (async () => {
  const clients = 'modules/settings/api/clients'
  const { id, private_key } = await owner.create(clients, {})
  const permissions = [...Object.values(appRegistry).map(({ key }) => `access_${key}`), ...allPermissionKeys]
  expect((await owner.put(`${clients}/${id}/permissions`, { permissions })).status).toBe(200)
  const own = { authorization: `Basic ${btoa(`${id}@${tenant.subdomain}.quorvantis.com:${private_key}`)}` }
  return {
    ...owner,
    put: (path: string, body?: unknown) => visitor.put(path, body, own),
    post: (path: string, body?: unknown) => visitor.post(path, body, own),
  }
})()

const day = (number: number) => `2026-03-${String(number).padStart(2, '0')}`
const [starts_at, ends_at] = [`${day(2)}T10:00:00Z`, `${day(3)}T10:00:00Z`]
const contacts = [{ name: 'Amal', contact_phone: '01001234567' }]
const { id: customer_id } = await maker.create('modules/common/resources/customers', {
  company_name: 'Lotus',
  country_code: 'EG',
  referral: 'Olx',
  contacts,
})
const { id: item_id } = await owner.create('modules/common/resources/items', { name: 'Chair', price: 5 })
const { id: employee_id } = await owner.create('modules/human-resources/employees/settings', { name: 'Hany' })
const items = [{ item_id, name: 'Chair', quantity: 2, price: 5, currency_price: 5 }]

const groupOfTasks = async () => {
  const { id: project_id } = await owner.create('modules/tm/projects', { name: 'Move' })
  return (await owner.create('modules/tm/task_groups', { name: 'To do', project_id })).id
}
const roomOfHotel = async () => {
  const row = {
    name: 'Nile',
    address: 'x',
    country: 'EG',
    city: 'Cairo',
    contact_name: 'Amal',
    contact_phone: '0100111',
  }
  await owner.post('modules/hms/hotels/import', await upload([Object.keys(row), Object.values(row)]))
  const at = `modules/hms/hotels/${(await owner.get('modules/hms/hotels')).body.data[0].id}`
  const room = { name: 'Sea', category: 'budget', type: ['single'], beds: [{ name: 'big', count: 1 }], base_price: 100 }
  return { at, room_id: (await owner.create(`${at}/rooms`, { ...room, stock: 5 })).id }
}
const lineOfWorkshop = async () => {
  const { id: warehouse_id } = await owner.create('modules/wsm/warehouses', { name: 'Main' })
  return { warehouse_id, line_id: (await owner.create('modules/prod/lines', { name: 'Joinery', warehouse_id })).id }
}

interface Kind {
  path: string
  body: object
  /** A change of what was agreed. */
  other: object
  /** If it is approved in another way than by the members on its list. */
  approve?(by: typeof owner, address: string, id: number): Promise<{ status: number }>
  isApproved?(record: any): boolean
  changedBy?: 'post'
  /** Nobody deletes it, once it is approved or ever. */
  stays?: true
}

const byHr: Pick<Kind, 'approve' | 'isApproved'> = {
  approve: (by, address) => by.post(`${address}/approve`, { approved: true }),
  isApproved: ({ is_approved }) => is_approved,
}

const kinds: Record<string, () => Promise<Kind> | Kind> = {
  [modelClass.salesOrder]: () => ({
    path: 'modules/common/resources/sales-orders',
    body: { customer_id, items, payment_type: 'installment', approvers: approvers_ids },
    other: { pay_ends_at: '2036-01-01' },
  }),
  [modelClass.customerQuotation]: () => ({
    path: 'modules/crm/customer-quotations',
    body: {
      is_customer: true,
      customer_id,
      type: 'items',
      currency: 'EGP',
      price: 10,
      due_date: day(9),
      items,
      contacts,
      approvers_ids,
    },
    other: { terms: 'Paid in advance' },
    stays: true,
  }),
  [modelClass.crmContract]: () => ({
    path: 'modules/crm/contracts',
    body: { customer_id, type: 'general', approvers_ids },
    other: { type: 'marketing' },
  }),
  [kindOf(cashExpenses)]: async () => ({
    path: 'modules/common/cash/expenses',
    body: {
      amount: 50,
      date: day(2),
      category_id: (await owner.create('modules/common/cash/expenses-categories', { name: 'Travel' })).id,
      approvers_ids,
    },
    other: { customer_id },
  }),
  [modelClass.task]: async () => ({
    path: 'modules/tm/tasks',
    body: { name: 'Pack', group_id: await groupOfTasks(), hourly_rate: 100, approvers_ids },
    other: { hourly_rate: 9999 },
    changedBy: 'post',
  }),
  [kindOf(purchaseRequests)]: () => ({
    path: 'modules/pms/requests',
    body: { type: 'product', notes: 'For the shop', items, approvers_ids },
    other: { notes: 'For my flat' },
  }),
  [modelClass.hrAbsence]: () => ({
    path: 'modules/human-resources/absences',
    body: {
      employee_id,
      type: 'unpermissioned_absence',
      absent_starts_at: day(2),
      absent_ends_at: day(3),
      reason: 'Ill',
    },
    other: { reason: 'Travel' },
    ...byHr,
  }),
  [kindOf(attendanceOrders)]: () => ({
    path: 'modules/human-resources/attendance-orders',
    body: { employee_id, type: 'delay', starts_at, ends_at, reason: 'Dentist' },
    other: { reason: 'Bank' },
    ...byHr,
  }),
  [kindOf(loanOrders)]: () => ({
    path: 'modules/human-resources/loan-orders',
    body: {
      employee_id,
      loan_amount: 100,
      starts_at: day(2),
      ends_at: day(30),
      scheduled_payments: [{ amount: 100, pay_at: day(30) }],
    },
    other: { notes: 'A car' },
    ...byHr,
  }),
  [kindOf(stays)]: async () => {
    const { at, room_id } = await roomOfHotel()
    return {
      path: `${at}/room-reservations`,
      body: { room_id, room_type: 'single', adults_number: 1, starts_at: '03/02/2026', ends_at: '03/06/2026' },
      other: { ends_at: '03/20/2026' },
      approve: (by, address) => by.put(address, { approved_at: starts_at }),
      isApproved: ({ approved_at }) => Boolean(approved_at),
    }
  },
  [kindOf(orders)]: async () => ({
    path: 'modules/prod/orders',
    body: { title: 'Desks', ...(await lineOfWorkshop()), is_draft: false, starts_at, ends_at, items },
    other: { title: 'Chairs' },
    async approve(by, address, id) {
      // Its goods have been made, and wait for the review.
      await database.tenant(tenant.id, db => db.update(orders).set({ status: 'in_quality' }).where(eq(orders.id, id)))
      return by.post(`${address}/quality/approve`)
    },
    isApproved: ({ status }) => status === 'approved',
    stays: true,
  }),
}

test('every kind of records that people approve is listed here', () => {
  // An approved plan is frozen: its own test follows its days.
  expect([...approvable.keys()].sort()).toEqual([...Object.keys(kinds), kindOf(actionPlans)].sort())
})

test.each(Object.entries(kinds))('%s: approved means agreed', async (type, describe) => {
  const { path, body, other, changedBy, stays, ...own } = await describe()
  const { id } = await maker.create(path, body)
  const address = `${path}/${id}`
  const stored = async (by = owner) => (await by.get(address)).body.data
  const { approval } = await stored()
  const onList = (by: typeof owner) => by.put(`modules/common/resources/approvals/${approval.id}/approve`)
  const approve = (by: typeof owner) => own.approve?.(by, address, id) ?? onList(by)
  const isApproved = async () => (own.isApproved ?? (record => Boolean(record.approval.approved_at)))(await stored())
  const change = (by: typeof owner, values: object) => (changedBy === 'post' ? by.post : by.put)(address, values)
  const approver = own.approve ? owner : boss

  // Nobody approves his own, also if a colleague names him.
  expect((await approve(maker)).status).toBe(403)
  expect((await approve(program)).status).toBe(403)
  if (!own.approve && type !== modelClass.salesOrder)
    expect((await change(owner, { approvers_ids: [boss.id, maker.id] })).status).toBe(422)
  // Who is asked may read it.
  if (!own.approve) expect(await stored(boss)).toMatchObject({ id })

  expect((await approve(approver)).status).toBe(200)
  expect(await isApproved()).toBe(true)
  if (!stays) expect((await maker.delete(address)).status).toBe(403)
  expect((await change(maker, other)).status).toBe(200)
  expect(await isApproved()).toBe(false)

  await approve(approver)
  if (!stays) expect((await owner.delete(address)).status).toBe(200)
})

test('a program asks the owner to approve what it enters, and takes no approver off who has agreed', async () => {
  const path = 'modules/pms/requests'
  const asked = { type: 'product', notes: 'For the shop', items, approvers_ids: [owner.id, boss.id] }
  const { status, body } = await program.post(path, { ...asked, is_multi_approval: true })
  expect([status, body.data.approval.approvers]).toMatchObject([
    200,
    [{ id: owner.id, approved: false }, { id: boss.id }],
  ])
  await boss.put(`modules/common/resources/approvals/${body.data.approval.id}/approve`)
  const fewer = await program.put(`${path}/${body.data.id}`, { approvers_ids: [boss.id] })
  expect(fewer.body.errors).toHaveProperty('approvers_ids')
})

test('who has entered or changes a record asks no fewer approvers once one of them has agreed', async () => {
  const path = 'modules/pms/requests'
  const second = await member({ apps: ['task-management'] })
  const approvers_ids = [boss.id, second.id]
  const request = { type: 'product', notes: 'For the shop', items, approvers_ids, is_multi_approval: true }
  const { id, approval } = await maker.create(path, request)
  const address = `${path}/${id}`
  expect((await boss.put(`modules/common/resources/approvals/${approval.id}/approve`)).status).toBe(200)

  const fewer = [{ approvers_ids: [boss.id] }, { is_multi_approval: false }]
  for (const terms of fewer) expect((await maker.put(address, terms)).body.errors).toHaveProperty('approvers_ids')
  expect((await owner.get(address)).body.data.approval.approved_at).toBeNull()
  expect((await owner.put(address, fewer[0])).body.data.approval.approved_at).toBeTruthy()
})
