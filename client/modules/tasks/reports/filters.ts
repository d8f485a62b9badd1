/*
 * Builds the filters of the task reports. They are functions so that the stores are looked up when
 * a report asks for its filters, not while this module is being imported.
 */
import { memberFilter, recordFilter, shownIf } from '@/components/filter/catalogue'
import { useAuthStore } from '@/core/stores/auth'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useTmStore } from '../store'

/**
 * The report pages are registered with this same right in `index.ts`.
 */
export const can = 'tm_view_reports'

export const assigneeFilter = () => memberFilter('shared.assigned_member')

export const clientFilter = () => recordFilter('customer_id', 'shared.client', useSharedResourcesStore().fetchCustomers)

/** Members who may see only their own reports need no filter for members. */
export const othersFilter = () => shownIf(useAuthStore().$can('tm_view_others_reports'), memberFilter('shared.member'))

export const projectFilter = () => recordFilter('project_id', 'tm.project', useTmStore().fetchProjects)
