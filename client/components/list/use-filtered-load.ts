import { until } from '@vueuse/core'
import { getCurrentScope, reactive, ref, shallowRef } from 'vue'
import { useRenewal } from '@/core/renewal'
import type { AnyRecord } from '@/core/crud'
import { copyOf } from '@/core/helpers/copy'
import { useChosen } from '@/core/router/chosen'
import { useBranchStore } from '@/core/stores/branch'

interface FilteredLoadOptions {
  /** The key for remembering filters and page number. When the user comes back to the page, they are restored. */
  name?: string
  /** What happens after a change anywhere. The default is loading the present page again. False does nothing. */
  renew?: (() => Promise<unknown>) | false
}

/**
 * Loads pages of anything that a filter panel limits, one request at a time. If something is requested while another
 * request is running, it is loaded afterwards, unless the user has left the page. After each change anywhere, the page
 * is loaded again in the background.
 */
export const useFilteredLoad = (
  fetchPage: (page: number, filters: AnyRecord) => Promise<unknown>,
  { name, renew }: FilteredLoadOptions = {},
) => {
  const atFirst: { page: number; filters?: AnyRecord } = { page: 1 }
  const chosen = name ? useChosen(name, atFirst) : ref(atFirst)
  const returned = Boolean(chosen.value.filters)
  /** The values of the filter panel, always in the same object. `applied` are the values that are in use. */
  const payout = reactive<AnyRecord>(copyOf(chosen.value.filters ?? {}))
  const applied = shallowRef<AnyRecord>()
  const loading = ref(false)
  const failed = ref(false)
  /** The server has answered that this user may not read it, so asking again is useless. */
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
    // The answer to a background update must not arrive after the answer to this request.
    if (renewing) await renewing
    while (wanted && !isLeft()) {
      const next = wanted
      wanted = undefined
      // The error has already been shown. The page keeps its old content.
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

  /** Stores the values of the filter panel without applying them. */
  const hold = (values: AnyRecord) => {
    for (const name of Object.keys(payout)) if (!(name in values)) delete payout[name]
    Object.assign(payout, values)
  }

  // Every request contains the working branch, so the visible rows belong to the old one.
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
    /** Loads the first page, or the page to which the user returns. */
    begin: () => load(chosen.value.page),
    /** Whether the user has come back to this page with filters that apply again. */
    returned,
    hold,
    /** Remembers the held values already before they apply. For pages that still wait for a required one. */
    remember: () => void (chosen.value.filters = { ...payout }),
    /** Requests the page again that could not be loaded. */
    retry: () => load(last),
    /** Applies the values of the filter panel and begins with page 1. */
    filter(values: AnyRecord) {
      hold(values)
      applied.value = { ...values }
      chosen.value.filters = { ...values }
      return load()
    },
  }
}
