/*
 * Makes orders, expenses and tasks that name approvers, and leaves them waiting, approved,
 * declined or handed over. The helpers create a record as one person, and the steps then act on it
 * as another, mostly by a PUT to its path. The steps run one after another and share no records,
 * so one that fails costs only itself.
 */
import { modelClass } from '../../../contract/models'
import type { Trade } from '../company'
import { moment } from '../dates'
import type { Person } from '../../people'

const orders = 'modules/common/resources/sales-orders'
const expenses = 'modules/common/cash/expenses'
const tasks = 'modules/tm/tasks'

/** Orders, expenses and tasks that wait for somebody's approval, or have it. */
export const approving: Trade = ({ owner, mona, karim, sara, youssef, lamp, order }) => {
  // Answers the path of the new order, not the order, so that a step can PUT to it or add
  // `/approve`.
  const askFor = async (approvers: Person[], more = {}) => {
    const [customer] = await karim.get('modules/common/resources/customers')
    const lamps = { itemizable_type: modelClass.item, itemizable_id: lamp.id, quantity: 2, currency_price: 250 }
    const ids = approvers.map(({ member_id }) => member_id)
    // The same approvers go out in two forms: members 4 and 9 become `[{ id: 4 }, { id: 9 }]` and
    // `[4, 9]`.
    const asked = { approvers: ids.map(id => ({ id })), approvers_ids: ids }
    const { id } = await order(karim, customer, [lamps], { ...asked, ...more })
    return `${orders}/${id}`
  }
  const spend = (by: Person, amount: number, approvers: Person[], more = {}) =>
    by.post(expenses, {
      amount,
      date: moment(-8),
      category_id: 1,
      approvers_ids: approvers.map(({ member_id }) => member_id),
      ...more,
    })
  const decide = async (amount: number, decision = {}) => {
    const { id } = await spend(youssef, amount, [mona])
    // An approval has an id of its own, so the expense is read back to find it. Declining uses the
    // same address, with another body.
    const { approval } = await owner.get(`${expenses}/${id}`)
    await mona.put(`modules/common/resources/approvals/${approval.id}/approve`, decision)
  }
  const plan = async (name: string, approver: Person, more = {}) => {
    // Borrows the group of the first task listed. With no tasks this throws, and the step is
    // reported as not done.
    const [{ group_id }] = await owner.get(tasks)
    const people = { approvers_ids: [approver.member_id], members_ids: [karim.member_id] }
    return mona.post(tasks, { name, group_id, ...people, ...more })
  }
  const all = { is_multi_approval: true }

  return {
    'an order waits for its approver': () => askFor([mona]),
    'one of two has agreed': async () => mona.put(`${await askFor([mona, sara], all)}/approve`),
    'an order is approved': async () => mona.put(`${await askFor([mona])}/approve`),
    'an order goes over to its approver': async () => owner.put(await askFor([mona]), { member_id: mona.member_id }),
    'the same, when another has agreed': async () => {
      const asked = await askFor([mona, sara], all)
      // Sara has to agree before the owner hands the order to Mona; otherwise this would repeat
      // the step above.
      await sara.put(`${asked}/approve`)
      await owner.put(asked, { member_id: mona.member_id })
    },
    'expenses wait for two, for one of two, and for one': async () => {
      await spend(youssef, 100, [mona, sara], all)
      // Only the missing `all` sets this expense apart from the one before.
      await spend(youssef, 100, [mona, sara])
      await spend(owner, 100, [mona])
    },
    'an expense is approved': () => decide(222),
    'an expense is declined': () => decide(223, { declined: true, approved: false, status: 'declined' }),
    'a paid task waits for its approver': () => plan('Worked pay 100', owner, { hourly_rate: 10, estimated_time: 1 }),
    'a paid task is approved': async () => {
      const { id } = await plan('Worked pay 200', owner, { hourly_rate: 10, estimated_time: 2 })
      await owner.put(`${tasks}/${id}/approve`)
    },
    'a member approves his own task': () => plan('Worked approver works', karim),
  }
}
