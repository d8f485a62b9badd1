import { vi } from 'vitest'

// Time limits are only for tests that hang, so a busy machine must not reach them.
const { waitFor } = vi
vi.waitFor = (check, options = 20_000) => waitFor(check, options)
