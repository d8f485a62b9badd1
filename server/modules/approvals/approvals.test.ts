import { modelClass } from '@contract/models'
import { expect, it } from 'vitest'
import type { Context } from '../../core/context'
import { company } from '../../testing/suite'
import { approvalRecord, saveApproval } from './record'

const type = modelClass.gfExpense
const path = 'modules/common/resources/approvals'

const setup = async () => {
  const { database, tenant, owner, member } = await company()
  const approvers = [await member(), await member(), await member()]
  const inTenant = <T>(work: (context: Context) => Promise<T>) =>
    database.tenant(tenant.id, db => work({ db, member: { id: owner.id } } as Context))
  const save = (body: object) =>
    inTenant(async context => {
      await saveApproval(context, type, 1, body)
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

  expect((await (await member()).put(address)).status).toBe(403)
  expect((await second.put(address)).status).toBe(409)
  const { body } = await first.put(address)
  expect(body.data.approvers).toMatchObject([{ approved: true }, { approved: false }, { approved: false }])
  expect(body.data.approved_at).toBeNull()

  await owner.post('modules/settings', { group: 'shared', key: 'approval_multi_method', value: 'any' })
  expect((await third.put(address)).status).toBe(200)
  expect((await second.put(address)).body.data.approved_at).toBeTruthy()
})

it('lets one of several approve for all, and keeps who has approved when the record is saved again', async () => {
  const { owner, approvers, save } = await setup()
  const ids = approvers.map(({ id }) => id)
  const { id } = await save({ approvers_ids: ids })
  expect((await approvers[2].put(`${path}/${id}/approve`)).body.data.approved_at).toBeTruthy()

  const saved = await save({ approvers_ids: [ids[2], ids[0]], is_multi_approval: true })
  expect(saved.approvers.map(({ approved }) => approved)).toEqual([true, false])
  expect(saved.approved_at).toBeNull()
  await expect(save({ approvers_ids: [owner.id] })).rejects.toMatchObject({ errors: { approvers_ids: 'wrong' } })
})
