/*
 * Loads the planned visits whenever the page's filters ask for it, and keeps them together with
 * their month.
 */
import { shallowRef } from 'vue'
import { useFilteredLoad } from '@/components/list/use-filtered-load'
import type { AnyRecord } from '@/core/crud'
import { useCrmStore } from '../store'
import type { MonthlySlots } from './store'

/** The planned visits for the filters of a page, and their month. */
export const useMonthlySlots = (monthOf: (filters: AnyRecord) => string) => {
  const store = useCrmStore()
  const shown = shallowRef<{ month: string; slots: MonthlySlots }>()
  const source = useFilteredLoad(async (_page, filters) => {
    // Worked out once, so the month shown is the one requested. It comes after the filters and
    // replaces a `month` among them.
    const month = monthOf(filters)
    shown.value = { month, slots: await store.getActionPlanMonthlySlots({ ...filters, month }) }
  })
  return { ...source, shown }
}
