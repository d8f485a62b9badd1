/*
 * Runs the start of the phone shell twice with recorded steps in place of the platform's
 * functions: once to the end, and once with a step that rejects.
 */
import { expect, it, vi } from 'vitest'
import { platform } from './index'
import { useNetworkStatus } from './network'
import { startPhone } from './start'

vi.mock('../router', () => ({ router: { replace: vi.fn() } }))

it('starts the phone shell step by step and ends at the first that fails', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const steps: string[] = []
  const step = (name: string) => async () => void steps.push(name)
  Object.assign(platform, {
    system: 'android',
    updateInfo: async () => ({ available: true, immediate: true }),
    startImmediateUpdate: step('update'),
    enableBackgroundMode: step('background'),
    // Leaves no entry in the steps; its effect shows in the shared network status.
    watchNetwork: async (report: (status: { connected: boolean }) => void) => report({ connected: false }),
    registerPush: step('push'),
  })
  await startPhone()
  expect(steps).toEqual(['update', 'background', 'push'])
  expect(useNetworkStatus().networkConnectionStatus.value).toEqual({ connected: false })

  // Emptied so that the second run is compared alone.
  steps.length = 0
  platform.enableBackgroundMode = () => Promise.reject(new Error('no plugin'))
  await expect(startPhone()).rejects.toThrow('no plugin')
  expect(steps).toEqual(['update'])
})
