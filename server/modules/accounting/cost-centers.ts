/*
 * Serves the cost centers as a tree and as a flat search, and lets them be created, changed and
 * deleted. Both ways of searching go through found. The rules on writing protect the tree: a
 * parent must be primary, a center with others below it stays primary, and an update never changes
 * the parent.
 */
import type { AppKey } from '@contract/apps'
import { eq, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { get } from '../../core/endpoint'
import type { FieldErrors } from '../../core/refusal'
import { matches, resource } from '../../core/resource'
import { costCenterRecord } from '../books'
import { costCenters } from '../books/tables'
import { texts } from './texts'
import { childrenOf } from './tree'

const path = 'modules/ga/cost-centers'
const choosers: AppKey[] = ['ga', 'general-finances']
const byCode = [sql`${costCenters.code}`]

const found = (context: Context) =>
  costCenterRecord.select(context, matches([costCenters.code, costCenters.name], context.query.search), byCode)

/** The found cost centers, together with those above and below them. */
const tree = async (context: Context) => {
  const all = await costCenterRecord.select(context, undefined, byCode)
  const wanted = new Set((await found(context)).map(({ id }) => id))
  // Below a match whole is true, so everything there is kept. Elsewhere a center stays only if it
  // matches or something below it does. With A above B above C and a search that finds B, A stays
  // as the way to B, and C because B matched.
  const under = (parent: number | null, whole: boolean): object[] =>
    all.flatMap(center => {
      if (center.parent_id !== parent) return []
      const shown = whole || wanted.has(center.id)
      const descendants = under(center.id, shown)
      return shown || descendants.length ? [{ ...center, descendants }] : []
    })
  return { data: under(null, false) }
}

export default [
  get(path, tree, { app: choosers }),
  get(`${path}/search`, async context => ({ data: await found(context) }), { app: choosers }),
  get(`${path}/{id}`, async context => ({
    data: await costCenterRecord.select(context, childrenOf(costCenters.parent_id, context.params.id), byCode),
  })),
  ...resource(path, costCenterRecord, {
    methods: ['create', 'update', 'delete'],
    fields: ['code', 'name', 'is_primary', 'parent_id'],
    rights: { create: 'ga_modify_cost_centers', update: 'ga_modify_cost_centers', delete: 'ga_modify_cost_centers' },
    complete: (_, values, before) => {
      // A cost center cannot be moved.
      if (before) delete values.parent_id
    },
    check: async ({ db }, values, before): Promise<FieldErrors | void> => {
      if (before) {
        if (values.is_primary === false && (await db.$count(costCenters, eq(costCenters.parent_id, before.id))))
          return { is_primary: texts.center_has_centers }
      } else if (values.parent_id) {
        // The share lock stops other transactions from changing the parent until this one ends, so
        // it cannot become a leaf between this check and the insert.
        const [parent] = await db.select().from(costCenters).where(eq(costCenters.id, values.parent_id)).for('share')
        if (!parent.is_primary) return { parent_id: texts.center_is_leaf }
      }
    },
  }),
]
