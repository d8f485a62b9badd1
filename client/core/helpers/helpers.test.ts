/*
 * Tests small helpers for map links, retries, pictures, outside scripts, data addresses, contract
 * types and colours. Real timers come back after each test, so that the faked clock of the retry
 * test does not stop later ones.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { platform } from '../platform'
import { distinctColors } from './colors'
import { contractTypeOptions } from './contracts'
import { blobToDataUrl, compressImage, dataUrlToFile, imageUrlToDataUrl } from './files'
import { mapLinkFromText } from './map'
import { loadScript } from './page'
import { retry } from './retry'

afterEach(() => void vi.useRealTimers())

// In `q`, a number with decimals gets two more zeros, so 31.2 becomes 31.200, while a whole 30
// stays as it is.
it.each([
  ['30.05,31.2', 'll=30.05,31.2&q=+30.0500,+31.200'],
  ['30, 31.25 ', 'll=30,31.25&q=+30,+31.2500'],
])('links the place "%s" to the map', (place, query) => {
  expect(mapLinkFromText(place)).toBe(`https://www.google.com/maps?${query}`)
})

it('tries again until the action succeeds, fifty times at most', async () => {
  vi.useFakeTimers()
  const third = vi.fn().mockRejectedValueOnce(1).mockRejectedValueOnce(2)
  const success = retry(third)
  await vi.advanceTimersByTimeAsync(400)
  expect(await success).toBe(true)

  const never = vi.fn(() => {
    throw new Error()
  })
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes.
  const failure = expect(retry(never)).rejects.toBe('failed 50 times')
  await vi.advanceTimersByTimeAsync(50 * 200)
  await failure
  expect(never).toHaveBeenCalledTimes(50)
})

it.each(['image/svg+xml', 'image/gif', 'image/heic'])('leaves a picture of the type %s as it is', async type => {
  const file = new File(['<svg/>'], 'logo', { type })
  // `toBe` asks for the very same object: these types return before any decoding is tried.
  expect(await compressImage(file, { quality: 0.4 })).toBe(file)
})

it('adds an outside script once', async () => {
  // Lets happy-dom report a script as loaded although it fetches none; otherwise the callback
  // would not run.
  Object.assign((window as any).happyDOM.settings, { handleDisabledFileLoadingAsSuccess: true })
  const loaded = vi.fn()
  loadScript('https://scripts.example/a.js', { async: true }, () => loaded('first'))
  loadScript('https://scripts.example/a.js', { async: true }, () => loaded('second'))
  await vi.waitFor(() => expect(loaded.mock.calls).toEqual([['first']]))
  expect(document.querySelectorAll('script[src="https://scripts.example/a.js"]')).toHaveLength(1)
})

it('turns data addresses into files and back, under another type if asked', async () => {
  // `readDataUrl` takes its reader from this window property, which the test has to provide.
  window.WebFileReader = FileReader
  const file = dataUrlToFile('data:image/png;base64,AAEC/w==', 'dot.png')
  expect([file.name, file.type, ...new Uint8Array(await file.arrayBuffer())]).toEqual([
    'dot.png',
    'image/png',
    0,
    1,
    2,
    255,
  ])
  expect(await blobToDataUrl(file)).toBe('data:image/png;base64,AAEC/w==')
  // Only the label changes; the bytes are not converted to the other format.
  expect(await blobToDataUrl(file, 'image/jpeg')).toBe('data:image/jpeg;base64,AAEC/w==')
})

it('asks for no picture without an address', async () => {
  const download = vi.spyOn(platform, 'downloadBlob')
  expect(await imageUrlToDataUrl('')).toBeNull()
  expect(download).not.toHaveBeenCalled()
})

it('offers the contract types that a text names, in their own order', () => {
  expect(contractTypeOptions('general,financing').map(({ value }) => value)).toEqual(['financing', 'general'])
  // An empty text splits into one empty name that matches no type, whereas a missing argument
  // skips the filter.
  expect(contractTypeOptions('')).toEqual([])
  expect(contractTypeOptions()).toHaveLength(4)
})

it('gives as many colours as asked for, all different', () => {
  const colors = distinctColors(60)
  expect(new Set(colors).size).toBe(60)
  expect(colors.every(color => /^#[0-9a-f]{6}$/.test(color))).toBe(true)
})
