import { expect, it } from 'vitest'
import { useAlertStore } from '@/core/stores/alert'
import { selectedBranchId } from '@/core/stores/branch'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import BranchSelector from './BranchSelector.vue'

const [cairo, giza] = [
  { id: 4, name: 'Cairo' },
  { id: 7, name: 'Giza' },
]

it.each([
  ['the default branch', [cairo, { ...giza, is_default: true }], undefined, '7', 1],
  ['the first one without a default', [cairo, giza], undefined, '4', 1],
  ['the first one that is not closed', [{ ...cairo, active: false }, giza], undefined, '7', 1],
  ['the branch that was chosen before', [cairo, giza], giza, '7', 0],
  ['another one where that has been closed', [cairo, { ...giza, active: false }], giza, '4', 1],
])('begins in %s', async (_, data, kept, expected, alerts) => {
  fakeServer({ 'GET modules/common/resources/branches': { data } })
  if (kept) {
    localStorage.setItem('qv_branch', JSON.stringify(kept))
    localStorage.setItem('qv_branch_id', String(kept.id))
  }
  mount(BranchSelector)
  await expect.poll(selectedBranchId).toBe(expected)
  await new Promise(resolve => setTimeout(resolve))
  expect(useAlertStore().count).toBe(alerts)
})
