import { getCurrentScope, reactive, ref, shallowRef } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { useBranchStore } from '@/core/stores/branch'

/**
 * Pages of something that a filter panel narrows, one request at a time. What is asked for while a request runs is
 * fetched when that has ended, unless its page has been left by then.
 */
export const useFilteredLoad = (fetchPage: (page: number, filters: AnyRecord) => Promise<unknown>) => {
  /** What the filter panel holds, always the same object, and what of it has been applied. */
  const payout = reactive<AnyRecord>({})
  const applied = shallowRef<AnyRecord>()
  const loading = ref(false)
  const failed = ref(false)
  /** The server has told that this person may not read it, so asking again is no use. */
  const refused = ref(false)
  let wanted: number | undefined
  let last = 1
  const scope = getCurrentScope()
  const isLeft = () => scope?.active === false

  const load = async (page = 1) => {
    last = wanted = page
    if (loading.value) return
    loading.value = true
    while (wanted && !isLeft()) {
      const next = wanted
      wanted = undefined
      // The failure has been shown; the page keeps what it had.
      failed.value = await fetchPage(next, (applied.value ??= { ...payout })).then(
        () => false,
        answer => {
          refused.value = answer?.status === 403
          return true
        },
      )
    }
    loading.value = false
  }

  /** Takes what the filter panel holds, without applying it. */
  const hold = (values: AnyRecord) => {
    for (const name of Object.keys(payout)) if (!(name in values)) delete payout[name]
    Object.assign(payout, values)
  }

  // The working branch goes with every request, so what was shown is that of the former one.
  useBranchStore().onBranchChange(() => {
    if (!applied.value) return
    delete payout.branch_id
    applied.value = Object.fromEntries(Object.entries(applied.value).filter(([name]) => name !== 'branch_id'))
    load()
  })

  return {
    isLeft,
    payout,
    applied,
    loading,
    failed,
    refused,
    load,
    hold,
    /** Asks again for the page that did not come. */
    retry: () => load(last),
    /** Takes the filter panel's values and begins again at page 1. */
    filter(values: AnyRecord) {
      hold(values)
      applied.value = { ...values }
      return load()
    },
  }
}
