import type { Member } from '@server/modules/team/members'
import type { Team } from '@server/modules/team/teams'
import { appStore, collection } from '../store'

/** Members and teams for pickers and filters. The store of the team app manages them. */
export const useStaffStore = appStore(
  'staff',
  'modules/team',
  { members: collection<Member>(), teams: collection<Team>() },
  ({ teams }) => ({
    /** The teams of the logged-in user, as a tree. */
    ownTeams: (view = 'default') => teams.read<Pick<Team, 'id' | 'name' | 'children'>[]>('/member', { view }),
  }),
)
