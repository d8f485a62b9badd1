import { and, asc, eq, isNotNull, isNull, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import { done } from '../../core/answers'
import { reshaped } from '../../core/asking'
import { takeTurns, type Context } from '../../core/context'
import { get, put, type Endpoint } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asIds, asList, asNumber, asObject } from '../../core/query'
import { linked, record, tie, type AnyRow, type RecordFrom } from '../../core/record'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { refuseStale, resource } from '../../core/resource'
import { raiseCreated, raiseUpdated } from '../../core/rows'
import { led, seesEveryone, teamsAbove } from './access'
import { shortMember } from './members'
import { members, teamMembers, teams } from './tables'
import { texts } from './texts'

const path = 'modules/team/teams'

/** Members who have left are not included. */
const staff = async (context: Context, rows: Row[]) => {
  const all = await linked(teamMembers, 'team_id', 'member_id', () => shortMember)(context, rows)
  return all.map(list => list.filter(({ deleted_at }) => !deleted_at))
}
const teamRecord = record(teams, { members: staff })

/**
 * Members who have left stay linked to their team, so that their leaders can still see their records. Forms do not
 * contain them, so they are added here.
 */
const leaversOf = async ({ db }: Context, team_id: number) => {
  const ties = await db
    .select({ id: members.id })
    .from(teamMembers)
    .innerJoin(members, eq(members.id, teamMembers.member_id))
    .where(and(eq(teamMembers.team_id, team_id), isNotNull(members.deleted_at)))
  return ties.map(({ id }) => id)
}

export type Team = RecordFrom<typeof teamRecord> & { depth: number; children: Team[]; collapsed?: boolean }

type Row = typeof teams.$inferSelect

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

/**
 * The teams whose records the caller may ask for: his own teams and all below them, or all teams if he may see
 * everybody's records.
 */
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
  if (seesEveryone(context)) return { data: all }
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

const rowBelow = ({ db }: Context, parent_id?: number | null) =>
  db
    .select()
    .from(teams)
    .where(parent_id ? eq(teams.parent_id, parent_id) : isNull(teams.parent_id))
    .orderBy(...inOrder)

/**
 * Places teams below a parent, in this order. A new parent counts as a change of the team, a new place in the row does
 * not.
 */
const arrange = async (context: Context, row: Row[], parent_id: number | null) => {
  for (const [position, team] of row.entries()) {
    if (team.parent_id === parent_id && team.position === position) continue
    const [moved] = await context.db.update(teams).set({ parent_id, position }).where(eq(teams.id, team.id)).returning()
    if (team.parent_id !== parent_id) await raiseUpdated(context, teamRecord, [[{ ...team, position }, moved]])
  }
}

const endpoints = resource(path, teamRecord, {
  methods: ['create', 'update', 'delete'],
  fields: ['name', 'view', 'parent_id'],
  rights: { create: 'team_create_teams', update: 'team_update_teams', delete: 'team_delete_teams' },
  complete: async (context, values, before) => {
    const { parent_id } = values
    // Otherwise two simultaneous moves could put each of two teams below the other.
    if (parent_id) await takeTurns(context, 'teams')
    if (parent_id) {
      const [parent] = await context.db.select().from(teams).where(eq(teams.id, parent_id))
      values.view = parent.view
    }
    if (!before) values.position = ((await rowBelow(context, parent_id)).at(-1)?.position ?? -1) + 1
  },
  check: async (context, { parent_id }, before) =>
    parent_id && before && (await isWithin(context, parent_id, before.id)) ? { parent_team_id: 'wrong' } : undefined,
  saved: async (context, { id }, { member_ids }) => {
    if (member_ids === undefined) return
    const wanted = [...asIds(member_ids), ...(await leaversOf(context, id))]
    return tie(context, teamMembers, { team_id: id }, 'member_id', wanted)
  },
  /** Teams below the deleted one move to its parent. */
  remove: async (context, { id }) => {
    // The parent may have been deleted by the same request.
    const [{ parent_id }] = await context.db.select().from(teams).where(eq(teams.id, id))
    const [row, children] = [await rowBelow(context, parent_id), await rowBelow(context, id)]
    await arrange(
      context,
      row.flatMap(team => (team.id === id ? children : [team])),
      parent_id,
    )
    await context.db.delete(teams).where(eq(teams.id, id))
  },
})

/** Answers contain the parent as `parent_id`, but requests send it as `parent_team_id`. */
const withParent = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: context => {
    const body = reshaped(context.body, ({ parent_team_id, parent_id: _, ...sent }) => ({
      ...sent,
      ...(parent_team_id !== undefined && { parent_id: parent_team_id }),
    }))
    return endpoint.answer({ ...context, body })
  },
})

/** Arranges the teams like the tree that was sent. Teams that it does not contain stay where they are. */
const rebuild = async (context: Context) => {
  const { db, can } = context
  await takeTurns(context, 'teams')
  const known = new Map((await db.select().from(teams)).map(team => [team.id, team]))
  const placed = new Set<number>()

  const create = async (node: AnyRow, parent?: Row) => {
    if (!can('team_create_teams')) throw forbidden()
    const given = { name: node.name, view: parent?.view ?? node.view, parent_id: parent?.id }
    const values = (await readInput(context, teams, ['name', 'view', 'parent_id'], given)) as typeof teams.$inferInsert
    const [team] = await db.insert(teams).values(values).returning()
    await tie(context, teamMembers, { team_id: team.id }, 'member_id', asIds(node.members))
    await raiseCreated(context, teamRecord, [team])
    return team
  }

  /**
   * Skips a card that was never named, or whose team was deleted in the meantime. The cards below it take its place.
   */
  const cards = (nodes: unknown): AnyRow[] =>
    asList(nodes)
      .map(asObject)
      .flatMap(node => {
        const id = asNumber(node.id)
        return (id === undefined ? String(node.name ?? '').trim() : known.has(id)) ? [node] : cards(node.children)
      })

  const place = async (nodes: unknown, parent?: Row) => {
    const row: Row[] = []
    for (const node of cards(nodes)) {
      const stored = known.get(Number(node.id))
      // The tree contains the parent that a team had when the page was loaded. If somebody else has moved the team
      // since, the request is refused.
      if (stored) refuseStale(node.parent_id, stored.parent_id)
      const team = stored ?? (await create(node, parent))
      if (placed.has(team.id)) throw invalid({ tree: 'only_once' })
      placed.add(team.id)
      row.push(team)
      await place(node.children, team)
    }
    await arrange(context, row, parent?.id ?? null)
  }
  await place(context.body.tree)
  return done(context, 'updated')
}

/** The members whom the caller leads, in each structure. */
const leads = async ({ db, member }: Context) => {
  const found = []
  for (const view of teams.view.enumValues) {
    const rows = await db
      .select({ id: members.id })
      .from(members)
      .where(sql`${members.id} in ${led(member!.id, view)}`)
    found.push(...rows.map(({ id }) => `${view} ${id}`))
  }
  return found
}

/** The members who lead the caller, in each structure. */
const isLedBy = async ({ db, member }: Context) => {
  const found = []
  for (const view of teams.view.enumValues) {
    const rows = await db
      .selectDistinct({ height: sql<number>`above.height`, member_id: teamMembers.member_id })
      .from(teamMembers)
      .innerJoin(sql`${teamsAbove(member!.id, view)} above`, sql`above.id = ${teamMembers.team_id}`)
    found.push(...rows.map(({ height, member_id }) => `${view} ${height} ${member_id}`))
  }
  return found.sort()
}

/** Refuses changes by which somebody would get new members to lead, or another superior for approving his requests. */
const leavingHisPlace = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  answer: async context => {
    if (context.can('admin')) return endpoint.answer(context)
    await takeTurns(context, 'teams')
    const [led, leaders] = [await leads(context), await isLedBy(context)]
    const answer = await endpoint.answer(context)
    if ((await leads(context)).some(person => !led.includes(person))) throw new Refusal(403, texts.not_to_lead)
    if (!isDeepStrictEqual(await isLedBy(context), leaders)) throw new Refusal(403, texts.not_to_follow)
    return answer
  },
})

export default [
  get(path, forest),
  get(`${path}/member`, ofCaller),
  get(`${path}/{id}`, show),
  ...[put(`${path}/rebuild`, rebuild, { can: 'team_update_teams' }), ...endpoints.map(withParent)].map(leavingHisPlace),
]
