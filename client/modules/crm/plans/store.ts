/*
 * Keeps action plans, their customers and the customer classes. Plans that are read or approved
 * pass through one function, which merges them into the object already in the list, so that the
 * views sharing it stay in step. Slots are merged into their plan by day.
 */
import type {
  ActionPlanCustomer,
  CrmActionPlan,
  CrmActionPlanSlot,
  CrmCustomerClass,
  PlannedVisit,
} from '@server/modules/plans'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, storePart } from '@/core/store'

export type { ActionPlanCustomer, CrmActionPlan, CrmActionPlanSlot, CrmCustomerClass, PlannedVisit }

export type MonthlySlots = Partial<Record<number, PlannedVisit[]>>

export const plansPart = storePart(
  {
    action_plans: collection<CrmActionPlan>(),
    action_plan_customers: collection<ActionPlanCustomer>({ path: '/action-plans/customers' }),
  },
  ({ action_plans: plans, action_plan_customers: customers }) => {
    // An id may arrive as text, and `'5'` would not equal 5.
    const held = (id: Id) => plans.list.data.find(plan => plan.id === Number(id))

    /** Each plan is a single object, which is also used by the card of its customer. */
    const hold = (plan: CrmActionPlan) => {
      if (!held(plan.id)) plans.list.data.push(plan)
      // Looked up again after the push, so `kept` is the object as the list hands it out. Merging
      // keeps its identity, and fields missing from the new answer keep their old values.
      const kept = Object.assign(held(plan.id)!, plan)
      const row = customers.list.data.find(({ id }) => id === plan.customer_id)
      // The customers' list may show another period, whose cards must not get this plan.
      if (row && customers.list.extra?.period_date === plan.period_date) row.plans = [kept]
      return kept
    }

    const holdActionPlanSlot = (slot: CrmActionPlanSlot) => {
      const plan = held(slot.plan_id)
      // A plan has one slot per day. The new one goes to the end: days 1, 2, 3 become 1, 3, 2
      // after day 2 is held.
      if (plan) plan.slots = [...plan.slots.filter(({ day }) => day !== slot.day), slot]
      return slot
    }

    return {
      getActionPlan: async (id: Id, { forceFetch = false } = {}) => hold(await plans.get(id, {}, { forceFetch })),
      holdActionPlanSlot,
      storeOrCreateActionPlanSlot: async (slot: AnyRecord) =>
        holdActionPlanSlot((await plans.send('/slots', slot)).data),
      // The id is that of a slot, while this collection's list holds plans, so the usual update of
      // the list is turned off.
      deleteActionPlanSlot: (planId: Id, id: Id) =>
        plans.at(`/${planId}/slots`).destroy(id, true, { crudUpdate: false }),
      // Here `hold` merges the answer instead of the collection.
      approveActionPlan: async (id: Id) => hold(await plans.at(`/${id}/approve`).update({}, { crudUpdate: false })),
      async deleteActionPlan(id: Id) {
        // If the server refuses, this rejects and the customers' cards keep the plan.
        await plans.destroy(id, true)
        for (const row of customers.list.data) row.plans = row.plans.filter(plan => plan.id !== Number(id))
      },
      // The copy turns an empty list or null into `{}`.
      getActionPlanMonthlySlots: async (params: AnyRecord): Promise<MonthlySlots> => ({
        ...(await plans.read<MonthlySlots>('/monthly-slots', params)),
      }),
    }
  },
)

/**
 * Classes are identified by their name.
 */
export const useCrmCustomersStore = appStore('crm-customers', 'modules/crm/customers', {
  customer_classes: collection<CrmCustomerClass>({ path: '/classes', idKey: 'name' }),
})
