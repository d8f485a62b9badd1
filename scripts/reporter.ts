import type { Reporter, TestCase, TestModule } from 'vitest/node'

/** Reports why a test needed a second try, and ends with one plain line that any tool can read. */
export default class CountReporter implements Reporter {
  onTestCaseResult(test: TestCase) {
    const { state, errors = [] } = test.result()
    if (state === 'passed') for (const { stack, message } of errors) console.log(`${test.name}: ${stack ?? message}`)
  }

  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]) {
    const states = modules.flatMap(module => [...module.children.allTests()].map(test => test.result().state))
    const count = (state: string) => states.filter(entry => entry === state).length
    const broken = errors.length + modules.filter(module => module.state() === 'failed' && !module.children.size).length
    console.log(`\n${count('passed')} passed, ${count('failed') + broken} failed, ${count('skipped')} skipped`)
  }
}
