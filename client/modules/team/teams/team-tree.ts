import { copyOf } from '@/core/helpers/copy'
import { randomId } from '@/core/helpers/random'
import type { Team } from '../store'

/** A team in the chart. It may not be saved yet, or may have been moved. */
export interface TeamNode extends Pick<Team, 'name' | 'view' | 'depth' | 'collapsed'> {
  /** Undefined until the team has been saved. */
  id?: number
  parent_id?: number | null
  members: Team['members']
  children: TeamNode[]
  /** Identifies the card, also before the team is saved. */
  key: string
  /** The content of the card when the user began to edit it. */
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

/** Whether the card has unsaved changes. */
export const isTyped = (node: TeamNode) => node.editing !== undefined && heldBy(node) !== heldBy(node.editing)

/**
 * The user's changes in a card, applied to the team as it is stored now: members that others have added or removed
 * meanwhile stay so.
 */
export const teamChanges = ({ name, members, editing }: TeamNode, newer: Pick<Team, 'members'>) => {
  const [before, now, stored] = [editing!.members, members, newer.members].map(people => people.map(({ id }) => id))
  const staying = stored.filter(id => now.includes(id) || !before.includes(id))
  const added = now.filter(id => !before.includes(id) && !stored.includes(id))
  return { ...(name !== editing!.name && { name }), member_ids: [...staying, ...added] }
}

/** The stored teams as nodes. Closed branches stay closed, and cards keep what the user is typing. */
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

/** Removes a team from the tree. The teams below it move up to its place. */
export const removeTeam = (roots: TeamNode[], gone: TeamNode) => {
  const row = rowOf(roots, gone)
  row?.splice(row.indexOf(gone), 1, ...gone.children)
  for (const team of everyTeam(roots)) if (gone.id && team.parent_id === gone.id) team.parent_id = gone.parent_id
}

export type TeamPlace = 'before' | 'after' | 'below'

const levelOf = (row: TeamNode[], team: TeamNode, level = 0): number =>
  row.includes(team) ? level : Math.max(-1, ...row.map(({ children }) => levelOf(children, team, level + 1)))

/** Moves a team and its branch beside or below another team. Returns the new roots. */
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
