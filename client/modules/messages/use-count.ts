/*
 * Keeps the latest count for a filter panel together with the values it was asked with. The count
 * shows only while the panel holds equal values, so it returns if a change is undone.
 */
import { computed, reactive, ref } from 'vue'
import type { Payout } from '@/components/filter/definition'
import { copyOf } from '@/core/helpers/copy'

export const filledValues = (values: Payout): Payout =>
  Object.fromEntries(
    Object.entries(values).filter(([, value]) => value !== null && value !== undefined && value !== ''),
  )

/**
 * Empty values don't count as a difference, but the order of the keys does.
 */
const isSame = (one: Payout, other: Payout) => JSON.stringify(filledValues(one)) === JSON.stringify(filledValues(other))

/** Counts the records that the values of a filter panel find. The result is dropped when the values change. */
export const useCount = (ask: (values: Payout) => Promise<number>) => {
  const payout = ref<Payout>({})
  const last = ref<{ values: Payout; count: number }>()
  const running = ref(0)
  let latest = 0

  const run = async (given: Payout) => {
    const [values, turn] = [copyOf(given), ++latest]
    running.value++
    const count = await ask(values).catch(() => undefined)
    running.value--
    // With turns 1 and 2 running, a late answer to 1 is ignored, as `latest` is 2.
    if (turn === latest && count !== undefined) last.value = { values, count }
  }
  const counted = computed(() => (last.value && isSame(last.value.values, payout.value) ? last.value : undefined))

  return reactive({
    payout,
    counted,
    outdated: computed(() => Boolean(last.value && !counted.value)),
    counting: computed(() => running.value > 0),
    run,
  })
}
