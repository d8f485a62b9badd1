import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** The files that take a minute or more, the longest first. The attack waits for the sample company, which is made meanwhile. */
const long = [
  'e2e/every-page',
  'e2e/sample-members',
  'e2e/every-form',
  'server/laws',
  'server/imports',
  'server/hostile',
  'server/random-trade',
]

/**
 * A long file that begins last keeps one worker busy while the others have nothing left to do. A new clone does not know
 * yet how long each takes, and would begin with those that have most lines.
 */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const place = ({ moduleId }: TestSpecification) => {
      const found = long.findIndex(name => moduleId.endsWith(`/${name}.test.ts`))
      return found < 0 ? long.length : found
    }
    return (await super.sort(files)).sort((one, other) => place(one) - place(other))
  }
}
