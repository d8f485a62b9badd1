/*
 * Provides the position and its permission on a phone. Watching prefers the background plugin and
 * falls back to the official one, which ignores the notice and the distance. Both branches hand
 * the caller a function that stops the watch.
 */
import { Geolocation, type PermissionStatus } from '@capacitor/geolocation'
import type { Platform } from '../types'
import { backgroundPositions } from './own-plugins'

const accurately = { enableHighAccuracy: true, maximumAge: 0 }

/**
 * The type PermissionState does not know the state in which Android wants an explanation first, so
 * it counts as not yet asked.
 */
const stateOf = ({ location }: PermissionStatus): PermissionState =>
  location === 'prompt-with-rationale' ? 'prompt' : location

/** If the location service is switched off, the phone reports nothing, so that counts as refused. */
const refused = (): PermissionState => 'denied'

type PositionFacilities = Pick<
  Platform,
  'position' | 'watchPosition' | 'locationPermission' | 'requestLocationPermission'
>

export const position: PositionFacilities = {
  position: async timeout => (await Geolocation.getCurrentPosition({ ...accurately, timeout })).coords,
  async watchPosition({ title, message, distance }, moved, failed) {
    if (backgroundPositions) {
      const options = {
        backgroundTitle: title,
        backgroundMessage: message,
        distanceFilter: distance,
        requestPermissions: true,
        stale: false,
      }
      // A report with neither an error nor a position is dropped.
      const id = await backgroundPositions.addWatcher(options, (location, error) =>
        error ? failed(error) : location && moved(location),
      )
      return () => void backgroundPositions!.removeWatcher({ id })
    }
    // This plugin wraps the coordinates in coords, while the background plugin reports them
    // directly.
    const id = await Geolocation.watchPosition(accurately, (location, error) =>
      error ? failed(error) : location && moved(location.coords),
    )
    return () => void Geolocation.clearWatch({ id })
  },
  locationPermission: () => Geolocation.checkPermissions().then(stateOf, refused),
  requestLocationPermission: () => Geolocation.requestPermissions({ permissions: ['location'] }).then(stateOf, refused),
}
