import { gt } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { declaredByApps, type Routine } from './app-module'
import { asOwner } from './callers'
import { moment, table } from './columns'
import type { Context } from './context'
import type { Database } from './database'
import { due, isDue } from './due'
import { logFailure } from './start'
import { installedTenants, maintenanceOf } from './tenants'

const turns = table('routine_turns', { name: text().notNull(), due_at: moment().notNull() }, { unique: [['name']] })

/**
 * Takes the turn in the transaction of the work itself. So only one of several servers does the work, and work that
 * fails stays due.
 */
const takeTurn = async (context: Context, name: string, { everyMinutes, onEachServer, run }: Routine) => {
  if (onEachServer) return run(context)
  const due_at = new Date(Date.now() + everyMinutes * 60_000)
  const taken = await context.db
    .insert(turns)
    .values({ name, due_at })
    .onConflictDoUpdate({
      target: [turns.tenant_id, turns.name],
      set: { due_at },
      setWhere: due(turns.due_at, everyMinutes * 60),
    })
    .returning()
  if (taken.length) await run(context)
}

/**
 * Runs all due routines, one company after the other. If one became due several times while the server was down, it
 * runs once.
 */
export const runRoutines = async (database: Database, routines = declaredByApps('routines'), stopped = () => false) => {
  const later = await database.system(db => db.select().from(turns).where(gt(turns.due_at, new Date())))
  const planned = new Map(later.map(({ tenant_id, name, due_at }) => [`${tenant_id} ${name}`, due_at]))
  const waits = (tenant: number, name: string, { everyMinutes }: Routine) => {
    const due_at = planned.get(`${tenant} ${name}`)
    return due_at && !isDue(due_at, everyMinutes * 60)
  }
  for (const tenant of await installedTenants(database))
    for (const [name, routine] of Object.entries(routines))
      if (!stopped() && !maintenanceOf(tenant) && (routine.onEachServer || !waits(tenant.id, name, routine)))
        await asOwner({ database, tenant }, context => takeTurn(context, name, routine)).catch(error =>
          logFailure(`${name} of "${tenant.subdomain}"`, error),
        )
}

/** Returns the function that stops it. After that, no further routine begins. */
export const keepRoutinesGoing = (database: Database) => {
  let stopped = false
  const goOn = async () => {
    await runRoutines(database, undefined, () => stopped).catch(error => logFailure('routines', error))
    setTimeout(() => void goOn(), 60_000).unref()
  }
  void goOn()
  return () => void (stopped = true)
}
