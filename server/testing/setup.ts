import type { TestProject } from 'vitest/node'
import { temporaryFolder } from './data'
import { dropDatabases, newDatabase } from './postgres'
import { keptData, prepare } from './prepared'

declare module 'vitest' {
  export interface ProvidedContext {
    /** The prepared database on a PostgreSQL server; empty if the tests run on the embedded one. */
    databaseUrl: string
    preparedData: string
  }
}

export default async (project: TestProject) => {
  // Opens the folder of this run here, in the process that runs longer than its workers.
  temporaryFolder()
  project.provide('preparedData', await keptData())

  const server = process.env.DATABASE_URL
  const databaseUrl = server ? await newDatabase(server) : ''
  project.provide('databaseUrl', databaseUrl)
  if (!server) return
  await prepare(databaseUrl)
  return () => dropDatabases(server, databaseUrl)
}
