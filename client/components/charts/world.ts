import codes from 'i18n-iso-countries/codes.json'
import { feature } from 'topojson-client'
import atlas from 'world-atlas/countries-50m.json?url'

type Ring = [longitude: number, latitude: number][]

/** Repairs outlines that cross the date line. Otherwise they would be drawn across the whole world. */
const unbroken = (ring: Ring): Ring =>
  ring.some(([longitude], index) => index && Math.abs(longitude - ring[index - 1][0]) > 180)
    ? ring.map(([longitude, latitude]) => [longitude < 0 ? longitude + 360 : longitude, latitude])
    : ring

/** The outlines of all inhabited countries. Their names are the codes of two letters. */
export const countryOutlines = async (): Promise<any> => {
  const letters = new Map(codes.map(([two, , number]) => [number, two]))
  const world = await (await fetch(atlas)).json()
  const { features } = feature(world, world.objects.countries) as unknown as { features: any[] }
  const countries = features.map(({ id, properties, geometry: { type, coordinates } }) => ({
    type: 'Feature',
    properties: { name: letters.get(id) ?? properties.name },
    geometry: {
      type: 'MultiPolygon',
      coordinates: (type === 'Polygon' ? [coordinates] : coordinates).map((rings: Ring[]) => rings.map(unbroken)),
    },
  }))
  return { type: 'FeatureCollection', features: countries.filter(({ properties }) => properties.name !== 'AQ') }
}
