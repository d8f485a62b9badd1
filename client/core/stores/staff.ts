import type { Member } from '@server/modules/team/members'
import type { Team } from '@server/modules/team/teams'
import { appStore, collection } from '../store'

/** Members and teams as pickers and filters look them up. They are managed in the team app's store. */
export const useStaffStore = appStore(
  'staff',
  'modules/team',
  { members: collection<Member>(), teams: collection<Team>() },
  ({ teams }) => ({
    /** The teams of the one who is logged in, as a tree. */
    ownTeams: (view = 'default') => teams.read<Pick<Team, 'id' | 'name' | 'children'>[]>('/member', { view }),
  }),
)
