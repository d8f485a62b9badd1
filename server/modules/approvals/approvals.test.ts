/*
 * Tests how approvals are given, declined, taken back and kept. Some tests send requests as
 * different members, others call the approval functions directly inside a request context. They
 * follow one approval through several steps, so each expectation depends on the state that the
 * earlier steps left behind.
 */
import { modelClass } from '@contract/models'
import { expect, it } from 'vitest'
import type { Context, SessionMember } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { inRequest } from '../../testing/request'
import { company } from '../../testing/suite'
import { approveRecord } from '.'
import { nameApprovers, saveApproval } from './approvers'
import { approvalRecord, declinedRecords } from './record'
import { withdrawApprovals } from './turns'

const type = modelClass.salesOrder
const path = 'modules/common/resources/approvals'

const setup = async () => {
  const here = await company()
  const { owner, member } = here
  const approvers = [await member(), await member(), await member()]
  const save = (body: object) =>
    inRequest(here, async context => {
      // Saves as the owner, who may take approvers off; the later tests do so, and other members
      // could be refused.
      await saveApproval({ ...context, member: { id: owner.id, is_owner: true } as SessionMember }, type, 1, body)
      return (await approvalRecord.select(context, undefined))[0]
    })
  return { owner, member, approvers, save }
}

it('takes approvals from the approvers alone, in their order where the company wants one', async () => {
  const { owner, member, approvers, save } = await setup()
  const [first, second, third] = approvers
  const ids = approvers.map(({ id }) => id)
  const { id } = await save({ approvers_ids: ids, is_multi_approval: true })
  const address = `${path}/${id}/approve`
  await owner.post('modules/settings', { group: 'shared', key: 'approval_multi_method', value: 'order' })

  // Somebody who is not an approver gets 403, while an approver whose turn has not come gets 409.
  expect((await (await member()).put(address)).status).toBe(403)
  expect((await second.put(address)).status).toBe(409)
  const { body } = await first.put(address)
  expect(body.data.approvers).toMatchObject([{ approved: true }, { approved: false }, { approved: false }])
  expect(body.data.approved_at).toBeNull()

  // The new setting also applies to an approval that is already under way: the third approver can
  // now go before the second.
  await owner.post('modules/settings', { group: 'shared', key: 'approval_multi_method', value: 'any' })
  expect((await third.put(address)).status).toBe(200)
  // This is the last of three approvals, and only now is the record approved as a whole.
  expect((await second.put(address)).body.data.approved_at).toBeTruthy()
})

it('calls everybody once the company has no order any more', async () => {
  const { owner, approvers } = await setup()
  const order = (value: string) =>
    owner.post('modules/settings', { group: 'shared', key: 'approval_multi_method', value })
  await order('order')
  const request = {
    type: 'product',
    notes: 'Desks',
    approvers_ids: approvers.map(({ id }) => id),
    is_multi_approval: true,
  }
  await owner.create('modules/pms/requests', request)
  const told = () =>
    Promise.all(approvers.map(async by => (await by.get('modules/common/resources/notifications')).body.data.length))
  // With a fixed order, only the first approver is notified at the start.
  expect(await told()).toEqual([1, 0, 0])
  await order('any')
  // Changing the setting notifies those who were still waiting for their turn, and the first is
  // not told a second time.
  expect(await told()).toEqual([1, 1, 1])
})

it('lets one of several approve for all, and keeps who has approved when the record is saved again', async () => {
  const { owner, approvers, save } = await setup()
  const ids = approvers.map(({ id }) => id)
  // Without `is_multi_approval` one approval is enough, which is why the third approver alone
  // completes it below, even after declining.
  const { id } = await save({ approvers_ids: ids })
  const declined = await approvers[2].put(`${path}/${id}/approve`, { approved: false, declined: true })
  expect(declined.body.data.approvers[2].status).toBe('declined')
  expect((await approvers[2].put(`${path}/${id}/approve`)).body.data.approved_at).toBeTruthy()

  // Drops the second approver, reverses the others and now demands all of them. The third keeps
  // his approval, but the first is still missing, so the record is no longer approved.
  const saved = await save({ approvers_ids: [ids[2], ids[0]], is_multi_approval: true })
  expect(saved.approvers.map(({ approved }) => approved)).toEqual([true, false])
  expect(saved.approved_at).toBeNull()

  // Once the missing approver is gone, the record counts as approved, and listeners are called.
  const events: string[] = []
  // Registered this late so that the approval given earlier in the test is not counted.
  onRecordEvent((_, { name }) => void events.push(name))
  expect((await save({ approvers_ids: [ids[2]] })).approved_at).toBeTruthy()
  expect(events).toEqual(['approved'])
  // The owner is saving here, and a member cannot newly choose himself.
  await expect(save({ approvers_ids: [owner.id] })).rejects.toMatchObject({ errors: { approvers_ids: 'wrong' } })
})

it('is declined by any of the approvers whom the app names, until he approves after all', async () => {
  const here = await company()
  const { owner } = here
  const [boss, chief] = [await here.member(), await here.member()]
  // Approvers named by the app may decide in any order, so this setting must have no effect: the
  // chief approves first below, although the boss is named first.
  await owner.post('modules/settings', { group: 'shared', key: 'approval_multi_method', value: 'order' })
  const request = <T>(work: (context: Context) => Promise<T>, member = boss) =>
    inRequest(here, context => work({ ...context, member: { id: member.id } as SessionMember }))
  const decide = (member: typeof boss, approved: boolean) =>
    request(async context => {
      await approveRecord({ ...context, body: { approved } }, type, 1)
      const [{ approvers, approved_at, declined_at }] = await approvalRecord.select(context, undefined)
      const declined = (await declinedRecords(context, type)).length
      // Gives the status of each approver, whether the record is approved, whether it is declined,
      // and how many declined records of this type there are.
      return [approvers.map(({ status }) => status), Boolean(approved_at), Boolean(declined_at), declined]
    }, member)

  await request(context => nameApprovers(context, type, 1, [boss.id, chief.id]))
  expect(await decide(chief, true)).toEqual([['pending', 'approved'], false, false, 0])
  // One refusal declines the record, but the approval that the chief has given stays. The boss can
  // therefore complete it alone in the next step.
  expect(await decide(boss, false)).toEqual([['declined', 'approved'], false, true, 1])
  expect(await decide(boss, true)).toEqual([['approved', 'approved'], true, false, 0])
  // Once everybody has approved, a decision can no longer be turned round this way.
  await expect(decide(boss, false)).rejects.toMatchObject({ status: 409 })

  await request(context => withdrawApprovals(context, type, 1))
  // The chief is pending again, which shows that withdrawing has cleared his approval too.
  expect(await decide(boss, false)).toEqual([['declined', 'pending'], false, true, 1])
  // With nobody named, the owner stands in, and the refusal of the former approver disappears with
  // him.
  await request(context => nameApprovers(context, type, 1, []))
  expect((await request(context => approvalRecord.select(context, undefined)))[0]).toMatchObject({
    approvers: [{ id: owner.id, status: 'pending', user: { id: expect.any(Number) } }],
    declined_at: null,
  })
})
