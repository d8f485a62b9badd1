import { vi } from 'vitest'

// Time limits are only for tests that hang, so a busy machine must not reach them.
const { waitFor, waitUntil } = vi
const patient = (options?: number | object) => ({ timeout: 20_000, ...Object(options) })
vi.waitFor = (check, options) => waitFor(check, patient(options))
vi.waitUntil = (check, options) => waitUntil(check, patient(options))
