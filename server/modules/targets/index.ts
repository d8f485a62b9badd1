/*
 * Registers the targets app and lets the team module ask about targets without importing them.
 */
import { eq } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { hasTarget } from '../team/employee'
import { targetItemProgress, targetProgress } from './reports'
import schemas from './schemas'
import { sample } from './seed'
import * as tables from './tables'
import targets from './targets'
import { fieldNames } from './texts'

// The id is that of a member as representative; a single target of any period is enough for true.
hasTarget.provide(async ({ db }, id) => (await db.$count(tables.targets, eq(tables.targets.representative_id, id))) > 0)

// What other apps use.
export { goals } from './facts'

export default defineApp({
  endpoints: [...targets, ...schemas, targetProgress, targetItemProgress],
  sample,
  fieldNames,
})
