import { asc, eq, max, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { get, put, type Endpoint } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asIds, asList, asNumber, asObject } from '../../core/query'
import { linked, record, tie, type Field, type RecordFrom } from '../../core/record'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { leadsEveryone } from './access'
import { memberRecord, type Member } from './members'
import { teamMembers, teams } from './tables'

const path = 'modules/team/teams'

/** Without those who have left. */
const staff: Field<Member[]> = async (context, rows) => {
  const all = await linked(teamMembers, 'team_id', 'member_id', () => memberRecord)(context, rows)
  return all.map(list => list.filter(({ deleted_at }) => !deleted_at)) as unknown as Member[][]
}
const teamRecord = record(teams, { members: staff })

export type Team = RecordFrom<typeof teamRecord> & { depth: number; children: Team[]; collapsed?: boolean }

interface Node {
  id: number
  parent_id: number | null
}
type Nested<T> = T & { depth: number; children: Nested<T>[] }

const inOrder = [asc(teams.position), asc(teams.id)]

const nest = <T extends Node>(nodes: T[], parent: number | null = null, depth = 0): Nested<T>[] =>
  nodes
    .filter(({ parent_id }) => parent_id === parent)
    .map(node => ({ ...node, depth, children: nest(nodes, node.id, depth + 1) }))

const flat = <T extends Node>(nodes: Nested<T>[]): Nested<T>[] => nodes.flatMap(node => [node, ...flat(node.children)])

const forest = async (context: Context) => ({
  data: nest(await teamRecord.select(context, undefined, inOrder)),
})

const show = async (context: Context) => {
  const { data } = await forest(context)
  const team = flat(data).find(({ id }) => id === Number(context.params.id))
  if (!team) throw notFound()
  return { data: team }
}

/** The teams whose records the caller may ask for: his own with all below them, or all when he sees everybody's. */
const ofCaller = async (context: Context) => {
  const { db, member, query } = context
  const view = query.view === 'hr' ? 'hr' : 'default'
  const all = nest(
    await db
      .select({ id: teams.id, name: teams.name, parent_id: teams.parent_id })
      .from(teams)
      .where(eq(teams.view, view))
      .orderBy(...inOrder),
  )
  if (leadsEveryone(context)) return { data: all }
  const ties = await db
    .select({ id: teamMembers.team_id })
    .from(teamMembers)
    .where(eq(teamMembers.member_id, member!.id))
  const own = new Set(ties.map(({ id }) => id))
  const topmost = (nodes: typeof all): typeof all =>
    nodes.flatMap(node => (own.has(node.id) ? [node] : topmost(node.children)))
  return { data: topmost(all) }
}

const isWithin = async ({ db }: Context, id: number, branch: number) => {
  const nodes = await db.select({ id: teams.id, parent_id: teams.parent_id }).from(teams)
  for (let at: number | null | undefined = id; at; at = nodes.find(node => node.id === at)?.parent_id)
    if (at === branch) return true
  return false
}

const nextPosition = async ({ db }: Context, parent: number | null) => {
  const siblings = parent ? eq(teams.parent_id, parent) : sql`${teams.parent_id} is null`
  const [{ last }] = await db
    .select({ last: max(teams.position) })
    .from(teams)
    .where(siblings)
  return (last ?? -1) + 1
}

const endpoints = resource(path, teamRecord, {
  methods: ['create', 'update', 'delete'],
  fields: ['name', 'view', 'parent_id'],
  rights: { create: 'team_create_teams', update: 'team_update_teams', delete: 'team_delete_teams' },
  check: async (context, values, before) => {
    const { parent_id } = values
    // Two moves at once could hang two teams below each other.
    if (parent_id) await takeTurns(context, 'teams')
    if (parent_id && before && (await isWithin(context, parent_id, before.id))) return { parent_team_id: 'wrong' }
    if (parent_id) {
      const [parent] = await context.db.select().from(teams).where(eq(teams.id, parent_id))
      values.view = parent.view
    }
    if (!before) values.position = await nextPosition(context, parent_id ?? null)
  },
  saved: async (context, { id }, { member_ids }) => {
    if (member_ids !== undefined) await tie(context, teamMembers, { team_id: id }, 'member_id', asIds(member_ids))
  },
  /** What hung below the team hangs where it hung. */
  remove: async ({ db }, { id, position }) => {
    // Its parent may just have been deleted with it.
    const parent_id = sql`(select parent_id from ${teams} gone where gone.id = ${id})`
    await db.update(teams).set({ parent_id, position }).where(eq(teams.parent_id, id))
    await db.delete(teams).where(eq(teams.id, id))
  },
})

/** A team is read with `parent_id` and saved with `parent_team_id`. */
const withParent = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: ({ body, ...context }) => {
    const { parent_team_id, parent_id: _, ...rest } = body
    return endpoint.answer({
      ...context,
      body: { ...rest, ...('parent_team_id' in body && { parent_id: parent_team_id }) },
    })
  },
})

/** Gives the teams the order and nesting of the tree that was sent; teams that it lacks stay where they are. */
const rebuild = async (context: Context) => {
  const { db, can } = context
  await takeTurns(context, 'teams')
  const known = new Map((await db.select().from(teams)).map(team => [team.id, team]))
  const placed = new Set<number>()

  const create = async (node: Record<string, any>, parent?: { id: number; view: string }) => {
    if (!can('team_create_teams')) throw forbidden()
    const given = { name: node.name, view: parent?.view ?? node.view }
    const values = (await readInput(context, teams, ['name', 'view'], given)) as typeof teams.$inferInsert
    const [team] = await db.insert(teams).values(values).returning()
    await tie(context, teamMembers, { team_id: team.id }, 'member_id', asIds(node.members))
    return team
  }

  const place = async (nodes: unknown, parent?: { id: number; view: string }, first = 0): Promise<number> => {
    let position = first
    for (const node of asList(nodes).map(asObject)) {
      const id = asNumber(node.id)
      if (id === undefined && !String(node.name ?? '').trim()) {
        // A card that was never named is no team; whatever was dropped on it takes its place.
        position = await place(node.children, parent, position)
        continue
      }
      const team = id === undefined ? await create(node, parent) : known.get(id)
      if (!team) throw invalid({ tree: 'missing_record' })
      if (placed.has(team.id)) throw invalid({ tree: 'only_once' })
      placed.add(team.id)
      await db
        .update(teams)
        .set({ parent_id: parent?.id ?? null, position: position++ })
        .where(eq(teams.id, team.id))
      await place(node.children, team)
    }
    return position
  }
  await place(context.body.tree)
  return done(context, 'updated')
}

export default [
  get(path, forest),
  get(`${path}/member`, ofCaller),
  get(`${path}/{id}`, show),
  put(`${path}/rebuild`, rebuild, { can: 'team_update_teams' }),
  ...endpoints.map(withParent),
]
