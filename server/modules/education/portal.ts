import { and, asc, desc, eq, gt, inArray, lte } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { resource } from '../../core/resource'
import { ownGroups, ownSessions, portalPath } from './access'
import { portalGroupRecord, portalMaterialRecord, portalSessionRecord } from './record'
import { groups, materials, sessions } from './tables'

// What a student can read: his groups, their sessions and the published materials.

const reading = { for: 'user', fields: [], everyBranch: true } as const

const studentGroups = resource(`${portalPath}/groups`, portalGroupRecord, {
  ...reading,
  methods: ['list', 'get'],
  scope: ownGroups,
  order: [desc(groups.ends_at), desc(groups.id)],
})

/** First what runs now or comes next, the soonest first; then the past. */
const fromNowOn = (context: Context) => [
  { where: gt(sessions.ends_at, now(context)), order: [asc(sessions.starts_at), asc(sessions.id)] },
  { where: lte(sessions.ends_at, now(context)), order: [desc(sessions.starts_at), desc(sessions.id)] },
]

const sessionsOfGroup = resource(`${portalPath}/groups/{group_id}/sessions`, portalSessionRecord, {
  ...reading,
  methods: ['list'],
  scope: async context =>
    and(eq(sessions.group_id, (await studentGroups.row(context, context.params.group_id)).id), ownSessions(context)),
  parts: fromNowOn,
})

const studentSessions = resource(`${portalPath}/sessions`, portalSessionRecord, {
  ...reading,
  methods: ['get'],
  scope: ownSessions,
})

const publishedMaterials = (context: Context) =>
  and(
    eq(materials.published, true),
    inArray(materials.session_id, context.db.select({ id: sessions.id }).from(sessions).where(ownSessions(context))),
  )

const materialsOfSession = resource(`${portalPath}/sessions/{session_id}/articles`, portalMaterialRecord, {
  ...reading,
  methods: ['list'],
  scope: async context => {
    const { id } = await studentSessions.row(context, context.params.session_id)
    return and(eq(materials.session_id, id), publishedMaterials(context))
  },
  order: [asc(materials.starts_at), asc(materials.id)],
})

const studentMaterials = resource(`${portalPath}/sessions/articles`, portalMaterialRecord, {
  ...reading,
  methods: ['get'],
  scope: publishedMaterials,
})

export default [...studentGroups, ...sessionsOfGroup, ...studentSessions, ...materialsOfSession, ...studentMaterials]
