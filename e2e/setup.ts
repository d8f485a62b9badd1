import type { TestProject } from 'vitest/node'
import { copyData } from '../server/testing/data'
import { keptSample, samplePassword } from '../server/testing/sample'
import { buildSuite, startSuite } from '../server/testing/start'

declare module 'vitest' {
  export interface ProvidedContext {
    suiteAddress: string
    ownerPassword: string
    /**
     * The data folder with the sample company. A test with its own server starts with a copy of it, which is much
     * faster.
     */
    sampleData: string
    /** The folder into which the server writes its mails. */
    mailFolder: string
  }
}

export default async (project: TestProject) => {
  const [sampleData] = await Promise.all([keptSample(), buildSuite()])
  const suite = await startSuite({ DATA_DIR: copyData(sampleData) })
  project.provide('sampleData', sampleData)
  project.provide('suiteAddress', suite.address)
  project.provide('ownerPassword', samplePassword)
  project.provide('mailFolder', suite.mails)
  return () => suite.stop()
}
