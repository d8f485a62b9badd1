/*
 * Remembers the chosen branch in the store and in its own storage, from which a newly created
 * store reads it back. The id also has a key of its own, so it can be read without creating the
 * store. Setting a branch writes both entries before the listeners are called, while a reset
 * removes them and calls no listener.
 */
import { defineStore } from 'pinia'
import { getCurrentScope, onScopeDispose, ref } from 'vue'
import { safeJsonParse } from '@contract/values'
import { ownStorage } from '../own-storage'

export interface SelectedBranch {
  id: number
  name?: string
}

const recordKey = 'qv_branch'
const idKey = `${recordKey}_id`

export const selectedBranchId = () => ownStorage.getItem(idKey)

export const useBranchStore = defineStore('branch', () => {
  const localBranch = ref<SelectedBranch | undefined>(safeJsonParse(ownStorage.getItem(recordKey), false))
  /** All branches in which the member may work, so that pages can show their names. */
  const known = ref<SelectedBranch[]>([])
  const listeners = new Set<(branch: SelectedBranch) => void>()

  const setLocalBranch = (branch: SelectedBranch) => {
    // Compared before the assignment below replaces the old branch. Choosing branch 4 again renews
    // its stored name but calls no listener.
    const switched = branch.id !== localBranch.value?.id
    localBranch.value = branch
    ownStorage.setItem(idKey, String(branch.id))
    ownStorage.setItem(recordKey, JSON.stringify({ id: branch.id, name: branch.name }))
    if (switched) listeners.forEach(listener => listener(branch))
  }

  /** Calls the function at every change of the branch, while the calling component exists. */
  const onBranchChange = (callback: (branch: SelectedBranch) => void) => {
    listeners.add(callback)
    const stop = () => void listeners.delete(callback)
    // Outside a scope nothing removes the listener by itself, so the caller must then use the
    // returned function.
    if (getCurrentScope()) onScopeDispose(stop)
    return stop
  }

  const $reset = () => {
    localBranch.value = undefined
    known.value = []
    ownStorage.removeItem(idKey)
    ownStorage.removeItem(recordKey)
  }

  return { localBranch, known, setLocalBranch, onBranchChange, $reset }
})
