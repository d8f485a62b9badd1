import { and, eq, isNotNull, type SQL } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import { setImmediate as letOthersWork } from 'node:timers/promises'
import { callers } from './callers'
import { Refused } from './carrier'
import { json, table } from './columns'
import { inBackground, takeTurns, type Context } from './context'
import { sending, sendingQueue } from './queue'
import { Refusal } from './refusal'

interface Task<State> {
  /**
   * One step, in a short transaction. It runs as the person who started the task, with his present rights. It returns
   * the state for the next step, or nothing when the work is done.
   */
  step(context: Context, state: State): Promise<State | void>
  /** Called when a step has been refused, or has failed several times. */
  givenUp?(context: Context, state: State, error: string): Promise<unknown>
}

export const backgroundTasks = table(
  'background_tasks',
  {
    name: text().notNull(),
    state: json<object>().notNull(),
    user_id: integer(),
    circumstances: json<Pick<Context, 'locale' | 'timeZone' | 'branch' | 'address' | 'origin'>>().notNull(),
    ...sending(),
  },
  { indexes: [['due_at']] },
)

const known = new Map<string, Task<any>>()

/**
 * Stores the result of a step and the next state in one transaction, so that no step counts twice. Answers whether more
 * steps follow.
 */
const takeStep = async (context: Context, id: number) => {
  const own = eq(backgroundTasks.id, id)
  const [row] = await context.db.select().from(backgroundTasks).where(own).for('update')
  if (!row) return false
  Object.assign(context, row.circumstances)
  try {
    const refused = row.user_id && (await callers().actAs(context, row.user_id))
    if (refused) throw new Refusal(403, refused)
    const state = await known.get(row.name)!.step(context, row.state)
    // The attempts are counted for each step, so a long task survives any number of restarts.
    if (state) await context.db.update(backgroundTasks).set({ state, attempts: 1 }).where(own)
    else await context.db.delete(backgroundTasks).where(own)
    return Boolean(state)
  } catch (error) {
    throw error instanceof Refusal ? new Refused(error.message) : error
  }
}

const { deliverLater } = sendingQueue(backgroundTasks, {
  prepare:
    async (company, { id }) =>
    async () => {
      while (await inBackground(company, context => takeStep(context, id))) await letOthersWork()
    },
  async givenUp(context, { id, name, circumstances }, error) {
    console.error(name, error)
    const [{ state }] = await context.db.select().from(backgroundTasks).where(eq(backgroundTasks.id, id))
    await known.get(name)?.givenUp?.({ ...context, ...circumstances }, state, error)
  },
})

/**
 * Work that takes too long for a request. Returns the function that starts it. The work begins when the request is
 * stored, and after a failure or restart it continues with the step where it was.
 */
export const backgroundTask = <State extends object>(name: string, task: Task<State>) => {
  if (known.has(name)) throw new Error(`Two tasks are called "${name}"`)
  known.set(name, task)
  return async (context: Context, state: State) => {
    const { db, user, locale, timeZone, branch, address, origin } = context
    const [{ id }] = await db
      .insert(backgroundTasks)
      .values({
        name,
        state,
        user_id: user?.id,
        circumstances: { locale, timeZone, branch, address, origin },
        due_at: new Date(),
      })
      .returning()
    deliverLater(context, id)
  }
}

/** Refuses a change while an earlier one of the same kind is still running, because that one would undo it. */
export const refuseWhileRunning = async (context: Context, name: string, further?: SQL) => {
  await takeTurns(context, name)
  const running = and(eq(backgroundTasks.name, name), isNotNull(backgroundTasks.due_at), further)
  if (await context.db.$count(backgroundTasks, running)) throw new Refusal(409, 'still_running')
}

/** Each record has listeners to call, and everybody else waits during a step. */
const recordsInStep = 200

/**
 * Makes the same change to any number of records that the caller has chosen. The first records are changed within his
 * request, so a small change is done at once. The others follow in the background, so that other requests can run in
 * between. Answers whether there are any left.
 */
export const changeInSteps = <State extends { ids: number[] }>(
  name: string,
  change: (context: Context, state: State) => Promise<unknown>,
) => {
  const step = async (context: Context, state: State) => {
    await change(context, { ...state, ids: state.ids.slice(0, recordsInStep) })
    const ids = state.ids.slice(recordsInStep)
    return ids.length ? { ...state, ids } : undefined
  }
  const begin = backgroundTask<State>(name, {
    async step(context, state) {
      // Work that an outside program has started continues as the owner, like everything that programs do.
      if (!context.user) await callers().actAs(context, (await callers().ownerUserId(context))!)
      return step(context, state)
    },
  })
  return async (context: Context, state: State) => {
    const rest = await step(context, state)
    if (rest) await begin(context, rest)
    return Boolean(rest)
  }
}
