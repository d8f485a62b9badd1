import type { MemberLocationRecord } from '@server/modules/locations'

export type MapPosition = MemberLocationRecord['coords']

const tones = {
  blue: { fill: '#c9deff', line: '#0d6efd' },
  green: { fill: '#e2fff0', line: '#198754' },
}

export interface MapMarker extends MapPosition {
  id: string | number
  /** A letter or a number. */
  label?: string
  tone?: keyof typeof tones
  /** Pixels. */
  radius?: number
  /** A box above it, with two small lines around its text. Where boxes would cover each other, the first is shown. */
  caption?: { above: string; text: string; below: string }
}

export const toneOf = ({ tone = 'blue' }: MapMarker) => tones[tone]

export const defaultCentre: MapPosition = { lat: 30.0595563, lon: 31.2172646 }

/** Reads a place as records keep it: latitude, a comma and longitude. */
export const positionFromText = (place?: string | null): MapPosition | undefined => {
  const [lat, lon] = (place ?? '').split(',').map(part => (part.trim() ? Number(part) : NaN))
  return Number.isFinite(lat) && Number.isFinite(lon) ? { lat, lon } : undefined
}

export const firstLetter = (name?: string | null) => [...(name ?? '').trim()][0] ?? ''
