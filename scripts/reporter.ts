import { relative } from 'node:path'
import type { Reporter, SerializedError, TestModule } from 'vitest/node'

const countsOf = (modules: readonly TestModule[], errors: readonly SerializedError[]) => {
  const states = modules.flatMap(module => {
    const ofTests = [...module.children.allTests()].map(test => test.result().state)
    // A file can also fail outside of its tests.
    return module.state() === 'failed' && !ofTests.includes('failed') ? [...ofTests, 'failed'] : ofTests
  })
  const count = (state: string) => states.filter(entry => entry === state).length
  return `${count('passed')} passed, ${count('failed') + errors.length} failed, ${count('skipped')} skipped`
}

/** Ends with plain lines that any tool can read: the same counts for the files that failed, if any, and for all. */
export default class CountReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly SerializedError[]) {
    const failed = new Set([
      ...modules.filter(module => module.state() === 'failed').map(({ moduleId }) => moduleId),
      ...errors.map(error => String(error.VITEST_TEST_PATH ?? 'no file')),
    ])
    const ofFailed = modules.filter(({ moduleId }) => failed.has(moduleId))
    const names = [...failed].map(path => relative('.', path)).join(' ')
    if (names) console.log(`\n${countsOf(ofFailed, errors)} in ${names}`)
    console.log(`\n${countsOf(modules, errors)}`)
  }
}
