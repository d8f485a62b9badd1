/*
 * Checks that places are read from text, JSON or parts, and that distances follow the globe.
 */
import { expect, test } from 'vitest'
import { kilometersBetween, readPoint } from './places'

// Zero is a real coordinate and must not count as missing, while a latitude of 91 is refused.
test.each([
  ['30.0444, 31.2357', { lat: 30.0444, lng: 31.2357 }],
  ['{"lat": "30.0444", "lng": 31.2357}', { lat: 30.0444, lng: 31.2357 }],
  [
    { lat: 0, lng: 0 },
    { lat: 0, lng: 0 },
  ],
  ['Cairo, Egypt', undefined],
  ['30.0444', undefined],
  [{ lat: 91, lng: 0 }, undefined],
  [null, undefined],
])('reads the place %j', (given, place) => expect(readPoint(given)).toEqual(place))

test('measures along the surface, also across the line where days begin', () => {
  const [cairo, alexandria] = [readPoint('30.0444,31.2357')!, readPoint('31.2001,29.9187')!]
  expect(kilometersBetween(cairo, alexandria)).toBeCloseTo(179.8, 0)
  // The longitudes differ by 359.8 as numbers, but the points lie only 0.2 degrees apart.
  expect(kilometersBetween({ lat: 0, lng: 179.9 }, { lat: 0, lng: -179.9 })).toBeCloseTo(22.2, 1)
})
