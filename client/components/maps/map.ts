import type { MemberLocationRecord } from '@server/modules/locations'

export type MapPosition = MemberLocationRecord['coords']

const tones = {
  blue: { fill: '#c9deff', line: '#0d6efd' },
  green: { fill: '#e2fff0', line: '#198754' },
}

export interface MapMarker extends MapPosition {
  id: string | number
  /** A letter or number. */
  label?: string
  tone?: keyof typeof tones
  /** In pixels. */
  radius?: number
  /** A box above the marker: its text, with a small line above and below. If boxes overlap, only the first is shown. */
  caption?: { above: string; text: string; below: string }
}

export const toneOf = ({ tone = 'blue' }: MapMarker) => tones[tone]

export const defaultCentre: MapPosition = { lat: 30.0595563, lon: 31.2172646 }

/** Reads a place from a record: latitude and longitude, separated by a comma. */
export const positionFromText = (place?: string | null): MapPosition | undefined => {
  const [lat, lon] = (place ?? '').split(',').map(part => (part.trim() ? Number(part) : NaN))
  return Number.isFinite(lat) && Number.isFinite(lon) ? { lat, lon } : undefined
}

export const firstLetter = (name?: string | null) => [...(name ?? '').trim()][0] ?? ''
