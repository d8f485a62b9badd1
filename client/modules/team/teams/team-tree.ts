import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { Team } from '../store'

/** A team as the chart holds it: perhaps not saved yet, perhaps moved. */
export interface TeamNode extends Pick<Team, 'name' | 'view' | 'depth' | 'collapsed'> {
  /** Without one the team has not been saved. */
  id?: number
  parent_id?: number | null
  members: Team['members']
  children: TeamNode[]
  /** Tells cards apart, saved or not. */
  key: string
  /** What the card held when it was opened for editing. */
  editing?: Pick<Team, 'name' | 'members'>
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
  editing: { name: '', members: [] },
})

const heldBy = ({ name, members }: Pick<Team, 'name' | 'members'>) =>
  JSON.stringify([name, members.map(({ id }) => id)])

/** Whether something was typed or chosen in a card that is not saved yet. */
export const isTyped = (node: TeamNode) => node.editing !== undefined && heldBy(node) !== heldBy(node.editing)

/** What was changed in a card, over the team as others have left it: whoever was added or taken out there. */
export const teamChanges = ({ name, members, editing }: TeamNode, newer: Pick<Team, 'members'>) => {
  const [before, now, stored] = [editing!.members, members, newer.members].map(people => people.map(({ id }) => id))
  const staying = stored.filter(id => now.includes(id) || !before.includes(id))
  const added = now.filter(id => !before.includes(id) && !stored.includes(id))
  return { ...(name !== editing!.name && { name }), member_ids: [...staying, ...added] }
}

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

const rowOf = (roots: TeamNode[], team: TeamNode) =>
  [roots, ...everyTeam(roots).map(({ children }) => children)].find(row => row.includes(team))

/** Takes a team out of the tree; what hung below it hangs where it hung. */
export const removeTeam = (roots: TeamNode[], gone: TeamNode) => {
  const row = rowOf(roots, gone)
  row?.splice(row.indexOf(gone), 1, ...gone.children)
  for (const team of everyTeam(roots)) if (gone.id && team.parent_id === gone.id) team.parent_id = gone.parent_id
}

export type TeamPlace = 'before' | 'after' | 'below'

const levelOf = (row: TeamNode[], team: TeamNode, level = 0): number =>
  row.includes(team) ? level : Math.max(-1, ...row.map(({ children }) => levelOf(children, team, level + 1)))

/** The roots after a team has gone, with its branch, beside another team or below it. */
export const moveTeam = (teams: TeamNode[], team: TeamNode, other: TeamNode, place: TeamPlace) => {
  const roots = [...teams]
  const from = rowOf(roots, team)!
  from.splice(from.indexOf(team), 1)
  const row = place === 'below' ? other.children : rowOf(roots, other)!
  const index = { before: row.indexOf(other), after: row.indexOf(other) + 1, below: row.length }[place]
  row.splice(index, 0, team)
  if (place === 'below') other.collapsed = false
  team.depth = levelOf(roots, team)
  return roots
}
