import { defineAsyncComponent, h, shallowRef } from 'vue'
import { useTeamMemberFilter } from '@/components/filter/team-member-filter'
import type { ReportFilters } from '@/components/report/description'
import { useReport, type AnswerOf, type AnyReport, type ReportOptions } from '@/components/report/use-report'
import type { CrmOpeners, NamedCustomer } from '../calls/dialogs'

type Slug<Path> = Path extends `modules/crm/reports/${infer Name}` ? Name : never

/** A CRM report, identified by the last part of its path. */
export const useCrmReport = <R extends AnyReport>(
  slug: Slug<R['path']>,
  options?: Partial<ReportOptions<AnswerOf<R>>>,
) => useReport<R>(`modules/crm/reports/${slug}`, { can: 'crm_view_reports', ...options })

/** For tables that the server sorts, and that begin in the server's own order. */
export const unsorted = { key: '' }

/** The filter for record access, followed by the report's own filters. */
export const useCrmFilters = (...own: ReportFilters): ReportFilters => [useTeamMemberFilter().teamFilters, ...own]

const CrmDialogs = defineAsyncComponent(() => import('../calls/CrmDialogs.vue'))

/**
 * The dialogs that rows of a report can open. `<template #dialogs><dialogs.Host /></template>` puts them on the page.
 */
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
