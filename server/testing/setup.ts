import type { TestProject } from 'vitest/node'
import { openDatabase } from '../core/database'
import '../modules'
import { temporaryFolder } from './data'

declare module 'vitest' {
  export interface ProvidedContext {
    databaseUrl: string
    preparedData: string
  }
}

export default async (project: TestProject) => {
  const databaseUrl = process.env.DATABASE_URL ?? ''
  const preparedData = databaseUrl ? '' : temporaryFolder()
  const database = await openDatabase(databaseUrl || preparedData)
  await database.close()
  project.provide('databaseUrl', databaseUrl)
  project.provide('preparedData', preparedData)
}
