import { until } from '@vueuse/core'
import { getCurrentScope, reactive, ref, shallowRef } from 'vue'
import { useRenewal } from '@/core/renewal'
import type { AnyRecord } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { useChosen } from '@/core/router/chosen'
import { useBranchStore } from '@/core/stores/branch'

export interface FilteredLoadOptions {
  /** Under it whoever comes back to the page finds the filters and the page number that he has left. */
  name?: string
  /** In place of fetching the page again after a change; false: it stays as it is. */
  renew?: (() => Promise<unknown>) | false
}

/**
 * Pages of something that a filter panel narrows, one request at a time. What is asked for while a request runs is
 * fetched when that has ended, unless its page has been left by then. After each change of anything the page is fetched
 * again behind what is shown.
 */
export const useFilteredLoad = (
  fetchPage: (page: number, filters: AnyRecord) => Promise<unknown>,
  { name, renew }: FilteredLoadOptions = {},
) => {
  const atFirst: { page: number; filters?: AnyRecord } = { page: 1 }
  const chosen = name ? useChosen(name, atFirst) : ref(atFirst)
  const returned = Boolean(chosen.value.filters)
  /** What the filter panel holds, always the same object, and what of it has been applied. */
  const payout = reactive<AnyRecord>(copyOf(chosen.value.filters ?? {}))
  const applied = shallowRef<AnyRecord>()
  const loading = ref(false)
  const failed = ref(false)
  /** The server has told that this person may not read it, so asking again is no use. */
  const refused = ref(false)
  let wanted: number | undefined
  let last = 1
  let renewing: Promise<unknown> | undefined
  const scope = getCurrentScope()
  const isLeft = () => scope?.active === false

  const load = async (page = 1) => {
    last = wanted = chosen.value.page = page
    if (loading.value) return
    loading.value = true
    // Its answer must not come after the one to this.
    if (renewing) await renewing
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

  const fetchAgain = async () => {
    renewing = fetchPage(last, applied.value!).catch(() => {})
    await renewing
    renewing = undefined
  }
  if (renew !== false)
    useRenewal(async () => {
      await until(loading).toBe(false)
      if (applied.value && !failed.value) await (renew ?? fetchAgain)()
    })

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
    if (chosen.value.filters) chosen.value.filters = applied.value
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
    /** The first page, or the one that somebody comes back to. */
    begin: () => load(chosen.value.page),
    /** He has left filters here, which hold again. */
    returned,
    hold,
    /** Asks again for the page that did not come. */
    retry: () => load(last),
    /** Takes the filter panel's values and begins again at page 1. */
    filter(values: AnyRecord) {
      hold(values)
      applied.value = { ...values }
      chosen.value.filters = { ...values }
      return load()
    },
  }
}
