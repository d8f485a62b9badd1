/*
 * Checks that a failed preview adds one error message while its scope is alive, and none once the
 * scope has been stopped.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useMessageStore } from '@/core/stores/message'
import { fakeServer } from '@/core/testing/fake-server'
import { usePdfOutput } from './use-pdf-output'

it('tells that a document could not be drawn, but not whoever has closed it before', async () => {
  fakeServer()
  const told = vi.spyOn(useMessageStore(), 'addMessage').mockImplementation(() => undefined as any)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const scope = effectScope()
  const output = scope.run(() =>
    usePdfOutput(
      async () => Promise.reject(new Error('gone')),
      () => 'a',
    ),
  )!
  await output.run('preview', output.blob)
  expect(told).toHaveBeenCalledTimes(1)
  // Not awaited yet: the rejection reaches the `catch` in `run` only in a later microtask, so
  // `stop` can set `closed` first.
  const late = output.run('preview', output.blob)
  scope.stop()
  await late
  expect(told).toHaveBeenCalledTimes(1)
})
