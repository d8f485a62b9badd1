/*
 * Declares the staff endpoints for the materials of sessions, limited by `keptMaterials` and
 * listed with the latest start first, the id deciding between equal starts.
 */
import { desc } from 'drizzle-orm'
import { resource } from '../../core/resource'
import { staffPath } from './access'
import { keptMaterials, materialRecord } from './record'
import { materials } from './tables'

const keys = ['lms_modify_session_articles', 'lms_modify_session_articles_all'] as const

const materialResource = resource(`${staffPath}/session-articles`, materialRecord, {
  fields: ['session_id', 'title', 'starts_at', 'published', 'content'],
  rights: { view: 'lms_view_session_articles', create: [...keys], update: [...keys], delete: [...keys] },
  scope: keptMaterials,
  order: [desc(materials.starts_at), desc(materials.id)],
  // The author is set on creation only. An update by somebody else must not change it, since
  // `keptMaterials` grants access by this column.
  complete({ member }, values, before) {
    if (!before) values.member_id = member!.id
  },
})

export default materialResource
