import type { Context } from './context'
import type { Endpoint } from './endpoint'
import type { Seeding } from './seeding'
import { nameFields, type Words } from './texts'

/** Work that comes round by itself, for each company. */
export interface Routine {
  everyMinutes: number
  /** For what each server keeps in memory: every server runs it, every minute. Otherwise only one of them runs it. */
  onEachServer?: boolean
  /**
   * Runs in one transaction, as the company's owner and by the company's clock. If it fails, it runs again a minute
   * later.
   */
  run(context: Context): Promise<unknown>
}

/** An app as its `server/modules/<app>/index.ts` declares it. */
export interface AppModule {
  endpoints: Endpoint[]
  /**
   * What every company needs before it can work with the app. Each need is met once per company, as its owner: when the
   * company is installed, or at the first start of a version that has the need. The suite remembers needs by their
   * names. So what members delete stays deleted, and a later need must have a new name.
   */
  needs?: Record<string, (context: Context) => Promise<unknown>>
  /** Adds the app's sample data to the sample company, after all needs and after the sample data of the apps below. */
  sample?(seeding: Seeding): Promise<unknown>
  routines?: Record<string, Routine>
  /** Names of fields for refusals and spreadsheets, where the client's `shared` texts have none. */
  fieldNames?: Record<string, Words>
}

export const defineApp = (app: AppModule): AppModule => {
  const { endpoints, fieldNames = {} } = app
  nameFields(fieldNames)
  return { ...app, endpoints: endpoints.map(endpoint => ({ ...endpoint, fieldNames })) }
}

let ordered: AppModule[] = []

/** Tells the core which apps there are, from the bottom up. */
export const inOrder = (apps: AppModule[]) => (ordered = apps)

/** The needs or the routines of all apps. The suite remembers them by their names, so no two may have the same name. */
export const declaredByApps = <Kind extends 'needs' | 'routines'>(kind: Kind) => {
  const all: Record<string, unknown> = {}
  for (const [name, declared] of ordered.flatMap(app => Object.entries(app[kind] ?? {}))) {
    if (name in all) throw new Error(`Two of the apps' ${kind} are called "${name}"`)
    all[name] = declared
  }
  return all as NonNullable<AppModule[Kind]>
}
