/*
 * Mounts the approval list with two pending approvers and follows one decision of the second, from
 * the click through the `action` callback to the redrawn buttons.
 */
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAuthStore } from '@/core/stores/auth'
import { mount } from '@/core/testing/mount'
import Approvable from './Approvable.vue'
import type { ApprovalRecord, Approver } from './approval'

it('lets an approver decline for himself alone, and approve after all', async () => {
  const approver = (id: number, status: Approver['status']) => ({ id, name: `Approver ${id}`, status })
  const approval: ApprovalRecord = {
    id: 5,
    is_multi_approval: true,
    method: 'mass',
    named_by_app: true,
    approvers: [approver(1, 'pending'), approver(2, 'pending')],
  }
  // Stands for the stored result: only approver 2 has declined, and approver 1 is still pending.
  const action = vi.fn(async () => ({ ...approval, approvers: [approver(1, 'pending'), approver(2, 'declined')] }))
  const { root } = mount(Approvable, { approval, action, declinable: true })
  useAuthStore().member = { id: 2 }
  await nextTick()

  const buttons = () => [...root.querySelectorAll('button')]
  // Both buttons, approve and decline, sit in the row of approver 2, who is the logged-in member.
  expect(buttons().map(button => button.closest('li')?.textContent)).toEqual(Array(2).fill('Approver 2 shared.pending'))
  buttons()[1].click()
  await vi.waitFor(() => expect(root.querySelector('.declined')?.textContent).toContain('shared.declined'))
  expect(action).toHaveBeenCalledWith(false)
  // After declining, only the decline button is disabled.
  expect(buttons().map(({ disabled }) => disabled)).toEqual([false, true])
})
