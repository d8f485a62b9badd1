import type { Context } from './context'
import type { Endpoint } from './endpoint'
import type { Seeding } from './seeding'
import { nameFields, type Words } from './texts'

/** Work that comes round by itself, for each company. */
export interface Routine {
  everyMinutes: number
  /** For what a server keeps in mind: each does it, every minute. Otherwise one of them does. */
  onEachServer?: boolean
  /** One transaction, in the owner's name and by the company's clock. What fails is tried again a minute later. */
  run(context: Context): Promise<unknown>
}

/** An app as its `server/modules/<app>/index.ts` declares it. */
export interface AppModule {
  endpoints: Endpoint[]
  /**
   * What every company needs before it can work with the app. Each is met once a company, in the owner's name: when the
   * company is installed, or at the first start that knows the need. It is remembered by its name, so what members
   * delete stays deleted, and what is needed later gets a name of its own.
   */
  needs?: Record<string, (context: Context) => Promise<unknown>>
  /** Fills the sample company, after all needs and after the sample data of the apps below. */
  sample?(seeding: Seeding): Promise<unknown>
  routines?: Record<string, Routine>
  /** How refusals and spreadsheets call fields that the client's `shared` texts do not name. */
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

/** The needs or the routines of all apps. They are remembered by their names, so no two may share one. */
export const declaredByApps = <Kind extends 'needs' | 'routines'>(kind: Kind) => {
  const all: Record<string, unknown> = {}
  for (const [name, declared] of ordered.flatMap(app => Object.entries(app[kind] ?? {}))) {
    if (name in all) throw new Error(`Two of the apps' ${kind} are called "${name}"`)
    all[name] = declared
  }
  return all as NonNullable<AppModule[Kind]>
}
