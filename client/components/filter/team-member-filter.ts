/*
 * Builds three connected filters: the kind of access, and a list of members or of teams to go with
 * it. The chosen access is held in a ref, from which the computed definitions derive which list is
 * shown and sent. A change must therefore go through the first filter's `onUpdate`; writing the
 * payout alone leaves the old list visible.
 */
import { computed, ref } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { useAuthStore } from '@/core/stores/auth'
import { useStaffStore } from '@/core/stores/staff'
import { fetchEveryMember } from './catalogue'
import type { Payout, SmartFilterDefinition } from './definition'

type RecordsAccess = 'team_records' | 'my_records' | 'specific_member'

const accessTypes: RecordsAccess[] = ['team_records', 'my_records', 'specific_member']

/** Decides whose records a list or report shows: those of teams, the user's own, or those of chosen members. */
export const useTeamMemberFilter = (
  view = 'default',
  accessChanged?: (access: RecordsAccess) => void,
  chosenChanged?: (chosen?: any) => void,
) => {
  const access = ref<RecordsAccess>('team_records')
  // Hidden and disabled go together, so a list that does not fit the access is neither shown nor
  // sent.
  const shownFor = (type: RecordsAccess) => ({ hidden: access.value !== type, disabled: access.value !== type })

  const changeAccess = (payout: Payout) => {
    // Both lists are emptied, because a choice made under the old access would otherwise remain in
    // the payout unseen.
    payout.member_ids = payout.team_id = null
    access.value = payout.records_access_type
    accessChanged?.(access.value)
    // Called without a value, it tells the page that nothing is chosen now.
    chosenChanged?.()
  }
  const membersBy = async (params: AnyRecord) => {
    // Asked anew for each request, and applied to searches and to names looked up by id alike.
    const only_leading = !useAuthStore().$can('crm_view_others_reports')
    return (await fetchEveryMember({ ...params, only_leading }, { dontStore: true }))?.data
  }
  // Ignores the typed text. The filter is not `remote`, so the control itself narrows the tree.
  const searchTeams = () => useStaffStore().ownTeams(view)

  const teamFilters = computed<SmartFilterDefinition[]>(() => [
    {
      name: 'records_access_type',
      type: 'select',
      default: 'team_records',
      onUpdate: changeAccess,
      options: {
        label: 'team.records_access_type',
        selectable: accessTypes.map(value => ({ value, label: `team.${value}` })),
        select: { clearable: false },
      },
    },
    {
      name: 'member_ids',
      type: 'select',
      options: {
        label: 'team.member',
        cacheKey: 'team-members',
        select: {
          search: search => membersBy({ search }),
          named: record_ids => membersBy({ record_ids }),
          selected: chosenChanged,
          multiple: true,
          remote: true,
          filterable: true,
        },
        ...shownFor('specific_member'),
      },
    },
    {
      name: 'team_id',
      type: 'select',
      options: {
        label: 'team.teams',
        cacheKey: 'team-teams',
        select: {
          search: searchTeams,
          selected: chosenChanged,
          tree: true,
          labelKey: 'name',
          valueKey: 'id',
          multiple: true,
          filterable: true,
        },
        ...shownFor('team_records'),
      },
    },
  ])
  return { teamFilters }
}
