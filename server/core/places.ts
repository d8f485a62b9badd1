import { asNumber, asObject } from './query'

/** A place in degrees, as phones send it. */
export interface Position {
  lat: number
  lon: number
}

/** The same place, as records store it. */
export interface GeoPoint {
  lat: number
  lng: number
}

/** Reads a place, also from JSON text. Undefined if there is no such place on earth. */
export const readPosition = (value: unknown): Position | undefined => {
  const { lat, lon } = asObject(value)
  const [north, east] = [asNumber(lat), asNumber(lon)]
  if (north === undefined || east === undefined || Math.abs(north) > 90 || Math.abs(east) > 180) return undefined
  return { lat: north, lon: east }
}

/** Reads a place from its parts, or from a text such as "30.04,31.23". */
export const readPoint = (given: unknown): GeoPoint | undefined => {
  const written = typeof given === 'string' && !given.includes('{') ? given.split(',') : undefined
  const { lat, lng } = written ? { lat: written[0], lng: written[1] } : asObject(given)
  const position = readPosition({ lat, lon: lng })
  return position && { lat: position.lat, lng: position.lon }
}

/** In kilometers: the error of a phone indoors plus the size of a yard. Somebody this close counts as being there. */
export const nearEnough = 0.2
const earthRadius = 6371

export const kilometersBetween = (one: GeoPoint, other: GeoPoint) => {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const haversine = (degrees: number) => Math.sin(radians(degrees) / 2) ** 2
  const across = Math.cos(radians(one.lat)) * Math.cos(radians(other.lat)) * haversine(other.lng - one.lng)
  return 2 * earthRadius * Math.asin(Math.min(1, Math.sqrt(haversine(other.lat - one.lat) + across)))
}
