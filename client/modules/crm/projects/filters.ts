/*
 * Filters records by project_id, with choices from the CRM store's fetchProjects.
 */
import { recordFilter } from '@/components/filter/catalogue'
import { useCrmStore } from '../store'

export const projectFilter = () => recordFilter('project_id', 'crm.project', useCrmStore().fetchProjects)
