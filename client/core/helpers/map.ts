type Coordinate = string | number

const host = 'https://www.google.com'

/** The map service shows a pin only if the coordinates have enough decimals. */
const padded = (coordinate: string) => (coordinate.includes('.') ? `${coordinate}00` : coordinate)

export const mapLink = (latitude: Coordinate, longitude: Coordinate) => {
  const [north, east] = [latitude, longitude].map(coordinate => encodeURIComponent(String(coordinate).trim()))
  return `${host}/maps?ll=${north},${east}&q=+${padded(north)},+${padded(east)}`
}

/** For a place in the form of records: latitude and longitude, separated by a comma. */
export const mapLinkFromText = (place: string) => {
  const [latitude, longitude = ''] = place.split(',')
  return mapLink(latitude, longitude)
}
