import type { TestProject } from 'vitest/node'
import { copyData, temporaryFolder } from '../server/testing/data'
import { startSuite } from './start'

declare module 'vitest' {
  export interface ProvidedContext {
    suiteAddress: string
    ownerPassword: string
    /** The data folder as the first start has left it. A suite of a journey's own starts on a copy, which is far quicker. */
    sampleData: string
    /** Where the suite leaves its mails. */
    mailFolder: string
  }
}

export default async (project: TestProject) => {
  const ownerPassword = 'Nile-River-26'
  const sampleData = temporaryFolder()
  await (
    await startSuite({ DATA_DIR: sampleData, OWNER_PASSWORD: ownerPassword, SAMPLE_PASSWORD: ownerPassword })
  ).stop()
  const suite = await startSuite({ DATA_DIR: copyData(sampleData) })
  project.provide('sampleData', sampleData)
  project.provide('suiteAddress', suite.address)
  project.provide('ownerPassword', ownerPassword)
  project.provide('mailFolder', suite.mails)
  return () => suite.stop()
}
