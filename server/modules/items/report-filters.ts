import { and, inArray, isNull, or } from 'drizzle-orm'
import { asList } from '../../core/query'
import type { ReportScope } from '../../core/report-scope'
import { inCategories } from './rules'
import { items } from './tables'

/** Filters by item, for every fact that joins `items`. Empty if the query asks for none. */
export const ofItem = (scope: ReportScope) => {
  const { context } = scope
  const { item_id, item, item_category_id, item_category_ids, category_id } = context.query
  // A name may contain a comma, so the value is not split.
  const names = [item].flat().filter(name => name && typeof name === 'string')
  const categories = [item_category_id, item_category_ids, category_id].flatMap(asList)
  return and(
    asList(item_id).length ? scope.chosen(items.id, 'item_id') : undefined,
    names.length ? inArray(items.name, names) : undefined,
    or(
      inCategories(items.category_id, categories, context),
      categories.includes('none') ? isNull(items.category_id) : undefined,
    ),
  )
}
