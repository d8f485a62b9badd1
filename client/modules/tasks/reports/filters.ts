import { fetchEveryMember, memberFilter, recordFilter, shownIf } from '@/components/filter/catalogue'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { FetchRecords } from '@/components/select/RecordPicker.vue'
import type { Member } from '@server/modules/team/members'
import { useAuthStore } from '@/core/stores/auth'
import { useStaffStore } from '@/core/stores/staff'
import { useTmStore } from '../store'

export const can = 'tm_view_reports'

const assignee = 'shared.assigned_member'

/** If the list lacks the member whom a link names, he is added. Otherwise the filter would show only his id. */
const membersWith =
  (id: number): FetchRecords =>
  async (params, options) => {
    const found = await fetchEveryMember(params, options)
    if (!found || params.search || found.data.some((member: Member) => member.id === id)) return found
    const named = await useStaffStore()
      .getMember(id)
      .catch(() => undefined)
    return { data: [...(named ? [named] : []), ...found.data] }
  }

/** Begins with the given member, if there is one. */
export const assigneeFilter = (id?: number): SmartFilterDefinition =>
  id ? { ...recordFilter('member_id', assignee, membersWith(id)), default: id } : memberFilter(assignee)

/** Members who may see only their own reports need no filter for members. */
export const othersFilter = () => shownIf(useAuthStore().$can('tm_view_others_reports'), memberFilter('shared.member'))

export const projectFilter = () => recordFilter('project_id', 'tm.project', useTmStore().fetchProjects)
