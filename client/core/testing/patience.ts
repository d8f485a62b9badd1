import { vi } from 'vitest'

// Limits are for what hangs: a busy machine must not reach them.
const { waitFor } = vi
vi.waitFor = (check, options = 20_000) => waitFor(check, options)
