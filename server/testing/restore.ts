import { afterAll, vi } from 'vitest'
import '../../scripts/patience'
import { drivers } from '../core/outbox'
import { push } from '../core/push'
import { serverSettings } from '../settings'
import './suite'

// Restores the server's settings after each test file, because test files share a process.
const started = [drivers, push, serverSettings].map((held: Record<string, unknown>) => [held, { ...held }])

afterAll(() => {
  for (const [held, values] of started) {
    for (const name of Object.keys(held)) delete held[name]
    Object.assign(held, values)
  }
  vi.useRealTimers().unstubAllGlobals().restoreAllMocks()
})
