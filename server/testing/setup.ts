import type { TestProject } from 'vitest/node'
import { openDatabase } from '../core/database'
import '../modules'
import { seedCentral } from '../modules/central'
import { temporaryFolder } from './data'
import './papers'

declare module 'vitest' {
  export interface ProvidedContext {
    databaseUrl: string
    preparedData: string
  }
}

export default async (project: TestProject) => {
  const databaseUrl = process.env.DATABASE_URL ?? ''
  const preparedData = temporaryFolder()
  const database = await openDatabase(databaseUrl || preparedData)
  await database.system(seedCentral)
  await database.close()
  project.provide('databaseUrl', databaseUrl)
  project.provide('preparedData', preparedData)
}
