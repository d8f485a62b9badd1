import { asNumber, asObject } from '../../core/query'

/** A place in degrees. */
export interface Position {
  lat: number
  lon: number
}

/** Reads a place, also one written as JSON text; nothing when there is no such place on earth. */
export const readPosition = (value: unknown): Position | undefined => {
  const { lat, lon } = asObject(value)
  const [north, east] = [asNumber(lat), asNumber(lon)]
  if (north === undefined || east === undefined || Math.abs(north) > 90 || Math.abs(east) > 180) return undefined
  return { lat: north, lon: east }
}
