import type { TestProject } from 'vitest/node'
import { startSuite } from './start'

declare module 'vitest' {
  export interface ProvidedContext {
    suiteAddress: string
    ownerPassword: string
    /** Where the suite leaves its mails. */
    mailFolder: string
  }
}

export default async (project: TestProject) => {
  const ownerPassword = 'Nile-River-26'
  const suite = await startSuite({ OWNER_PASSWORD: ownerPassword, SAMPLE_PASSWORD: ownerPassword })
  project.provide('suiteAddress', suite.address)
  project.provide('ownerPassword', ownerPassword)
  project.provide('mailFolder', suite.mails)
  return () => suite.stop()
}
