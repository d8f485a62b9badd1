/*
 * Declares the read-only endpoints through which a student reaches his groups, sessions and
 * materials. Every resource spreads `reading` and sets its own scope, so what a student gets is
 * decided by the conditions from `./access` and by `publishedMaterials`. The nested lists first
 * load their parent through the parent's own resource and then filter by its id.
 */
import { and, asc, desc, eq, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { resource } from '../../core/resource'
import { ownGroups, ownSessions, portalPath } from './access'
import { portalGroupRecord, portalMaterialRecord, portalSessionRecord } from './record'
import { fromNowOn } from './sessions'
import { groups, materials, sessions } from './tables'

// What a student can read: his groups, their sessions and the published materials.

const reading = { for: 'user', fields: [], everyBranch: true } as const

const studentGroups = resource(`${portalPath}/groups`, portalGroupRecord, {
  ...reading,
  methods: ['list', 'get'],
  scope: ownGroups,
  order: [desc(groups.ends_at), desc(groups.id)],
})

const sessionsOfGroup = resource(`${portalPath}/groups/{group_id}/sessions`, portalSessionRecord, {
  ...reading,
  methods: ['list'],
  // The group is looked up through `studentGroups`, so the scope of that resource applies to the
  // id in the path. `ownSessions` still has to hold for each session in it.
  scope: async context =>
    and(eq(sessions.group_id, (await studentGroups.row(context, context.params.group_id)).id), ownSessions(context)),
  parts: fromNowOn,
})

const studentSessions = resource(`${portalPath}/sessions`, portalSessionRecord, {
  ...reading,
  methods: ['get'],
  scope: ownSessions,
})

/**
 * A material must be published and also belong to one of the student's own sessions. The list of a
 * session and the single material share this condition, so they cannot drift apart.
 */
const publishedMaterials = (context: Context) =>
  and(
    eq(materials.published, true),
    inArray(materials.session_id, context.db.select({ id: sessions.id }).from(sessions).where(ownSessions(context))),
  )

const materialsOfSession = resource(`${portalPath}/sessions/{session_id}/articles`, portalMaterialRecord, {
  ...reading,
  methods: ['list'],
  // Loading the session through `studentSessions` ties the path's id to the student before any
  // material is selected.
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
