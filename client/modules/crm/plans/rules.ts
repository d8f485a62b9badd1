/*
 * Decides what may be done with an action plan, depending on its approval, and how a slot is
 * shown.
 */
import { actionPlanSlotState } from '@contract/action-plans'
import { isTruthy } from '@contract/values'
import dayjs from 'dayjs'
import { useMessageStore } from '@/core/stores/message'
import { settingOf } from '@/core/stores/settings'
import type { CrmActionPlanSlot } from './store'

export const needsApproval = () => isTruthy(settingOf('crm.enable_action_plans_approval'))

/** `approver` is the member who has approved the plan. */
export const isFrozen = (approver?: number | null) => needsApproval() && Boolean(approver)

/**
 * Returns whether the action is allowed. Since a refusal adds a message, call it when the user
 * acts and not while rendering.
 */
const unless = (refused: boolean, message: string) => {
  if (refused) useMessageStore().addMessage({ type: 'error', message })
  return !refused
}

/** If it is not allowed, these two show the reason. */
export const mayAddDays = (approver?: number | null) => unless(isFrozen(approver), 'crm.cannot_update_approved_plans')
/**
 * The counterpart of `mayAddDays`. With approval enabled, a plan without an approver can be
 * changed but not worked on, and an approved one the other way round. With it disabled, both are
 * allowed.
 */
export const mayWork = (approver?: number | null) =>
  unless(needsApproval() && !approver, 'crm.cannot_proceed_action_before_approve')

export const slotLooks = {
  upcoming: { tone: 'primary', label: 'crm.incoming_visit', icon: 'la-clock' },
  completed: { tone: 'success', label: 'crm.completed_visit', icon: 'la-check-circle' },
  past: { tone: 'danger', label: 'crm.missed_visit', icon: 'la-exclamation-circle' },
}

/**
 * Today is the day in the user's own time zone.
 */
export const slotLook = (slot: Pick<CrmActionPlanSlot, 'call_id' | 'planned_on'>) =>
  slotLooks[actionPlanSlotState(slot, dayjs().format('YYYY-MM-DD'))]
