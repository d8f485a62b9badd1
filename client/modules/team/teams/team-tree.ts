import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { Member, Team } from '../store'

/** A team as the chart holds it: perhaps not saved yet, perhaps moved. */
export interface TeamNode extends Pick<Team, 'name' | 'view' | 'depth' | 'collapsed'> {
  /** Without one the team has not been saved. */
  id?: number
  parent_id?: number | null
  members: Member[]
  children: TeamNode[]
  /** Tells cards apart, saved or not. */
  key: string
  editing?: boolean
}

export const everyTeam = (nodes: TeamNode[]): TeamNode[] => nodes.flatMap(node => [node, ...everyTeam(node.children)])

export const newTeam = (view: Team['view'], parent?: TeamNode): TeamNode => ({
  name: '',
  members: [],
  children: [],
  view,
  parent_id: parent?.id,
  depth: parent ? Number(parent.depth ?? 0) + 1 : 0,
  key: randomId(),
  editing: true,
})

/** The stored teams, in which branches stay closed and cards keep what was being typed into them. */
export const nodesOf = (teams: Team[], shown: TeamNode[] = []): TeamNode[] => {
  const before = new Map(everyTeam(shown).map(node => [node.id, node]))
  const nodeOf = (team: Team): TeamNode => {
    const { editing, collapsed, name, members } = before.get(team.id) ?? {}
    const typed = editing && { editing, name: name!, members: members! }
    return { ...copyOf(team), key: String(team.id), collapsed, ...typed, children: team.children.map(nodeOf) }
  }
  return teams.map(nodeOf)
}

/** Takes a team out of the tree; what hung below it hangs where it hung. */
export const removeTeam = (roots: TeamNode[], gone: TeamNode) => {
  const teams = everyTeam(roots)
  const siblings = [roots, ...teams.map(({ children }) => children)].find(list => list.includes(gone))
  siblings?.splice(siblings.indexOf(gone), 1, ...gone.children)
  for (const team of teams) if (gone.id && team.parent_id === gone.id) team.parent_id = gone.parent_id
}
