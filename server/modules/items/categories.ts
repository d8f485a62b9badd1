/*
 * Defines the requests for item categories, which may be main ones or lie below a main one, and
 * leaves the rule about depth to a shared check.
 */
import { carriers } from '@contract/carriers'
import { isTruthy } from '@contract/values'
import { isNotNull, isNull, sql } from 'drizzle-orm'
import { resource } from '../../core/resource'
import { checkTwoLevels } from '../common/two-levels'
import { itemCategoryRecord } from './record'
import { itemCategories } from './tables'

export default resource('modules/common/resources/item-categories', itemCategoryRecord, {
  fields: ['name', 'parent_id', 'pos_module'],
  carriers: carriers.items,
  search: ['name'],
  filters: ['parent_id', 'pos_module'],
  where: { main: main => (isTruthy(main) ? isNull : isNotNull)(itemCategories.parent_id) },
  // Each main category is followed by those below it.
  order: [sql`coalesce(parent_id, id)`, sql`parent_id nulls first`, sql`id`],
  perPage: 50,
  // A new category has no stored row, so its id is undefined here.
  check: (context, { parent_id }, before) => checkTwoLevels(context, itemCategories, parent_id, before?.id),
})
