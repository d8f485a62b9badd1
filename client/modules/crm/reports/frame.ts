import { defineAsyncComponent, h, shallowRef } from 'vue'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import type { ReportFilters } from '@/components/report/description'
import { useReport, type AnswerOf, type AnyReport, type ReportOptions } from '@/components/report/use-report'
import type { CrmOpeners, NamedCustomer } from '../calls/dialogs'

type Slug<Path> = Path extends `modules/crm/reports/${infer Name}` ? Name : never

/** A report of the CRM by the last part of its path. */
export const useCrmReport = <R extends AnyReport>(
  slug: Slug<R['path']>,
  options?: Partial<ReportOptions<AnswerOf<R>>>,
) => useReport<R>(`modules/crm/reports/${slug}`, { can: 'crm_view_reports', ...options })

/** A table that the server sorts, and that begins in the server's own order. */
export const unsorted = { key: '' }

/** Whose records, then the report's own filters. */
export const useCrmFilters = (...own: ReportFilters): ReportFilters => [useTeamMemberFilter().teamFilters, ...own]

const CrmDialogs = defineAsyncComponent(() => import('../calls/CrmDialogs.vue'))

/** What a report's rows open. `<template #dialogs><dialogs.Host /></template>` gives them their place. */
export const useRowDialogs = () => {
  const openers = shallowRef<CrmOpeners>()
  return {
    Host: () => h(CrmDialogs, { ref: openers }),
    openCall: (id: number) => openers.value?.openCall(id),
    openOrder: (id: number) => openers.value?.openOrder(id),
    openCustomer: (id: number) => openers.value?.openCustomer(id),
    openCustomerCalls: (customer: NamedCustomer | number) => openers.value?.openCustomerCalls(customer),
  }
}

export type RowDialogs = ReturnType<typeof useRowDialogs>
