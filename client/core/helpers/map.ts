type Coordinate = string | number

const host = 'https://www.google.com'

/** The map service shows its pin only for coordinates with enough decimals. */
const padded = (coordinate: string) => (coordinate.includes('.') ? `${coordinate}00` : coordinate)

export const mapLink = (latitude: Coordinate, longitude: Coordinate) => {
  const [north, east] = [latitude, longitude].map(coordinate => encodeURIComponent(String(coordinate).trim()))
  return `${host}/maps?ll=${north},${east}&q=+${padded(north)},+${padded(east)}`
}

/** Takes a place as records keep it: latitude, a comma and longitude. */
export const mapLinkFromText = (place: string) => {
  const [latitude, longitude = ''] = place.split(',')
  return mapLink(latitude, longitude)
}
