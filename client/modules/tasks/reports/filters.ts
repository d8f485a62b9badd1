import { memberFilter, recordFilter, shownIf } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import { useAuthStore } from '@/core/stores/auth'
import { useTmStore } from '../store'

export const can = 'tm_view_reports'

export const assigneeFilter = (): SmartFilterDefinition => memberFilter('shared.assigned_member')

/** Whoever is told of his own work alone has nobody to choose. */
export const othersFilter = () => shownIf(useAuthStore().$can('tm_view_others_reports'), memberFilter('shared.member'))

export const projectFilter = () => recordFilter('project_id', 'tm.project', useTmStore().fetchProjects)
