import { platform, type Coordinates } from '@/core/platform'
import { useMessageStore } from '@/core/stores/message'

/** Where the device is now. Without an answer the user is asked to turn its location service on. */
export const geolocation = async (
  found?: (position: Coordinates) => void,
  failed?: (failure: unknown) => void,
): Promise<Coordinates> => {
  let position
  try {
    position = await platform.position(5000)
  } catch (failure) {
    useMessageStore().addMessage({ type: 'error', message: 'shared.please_enable_location_first' })
    failed?.(failure)
    throw failure
  }
  found?.(position)
  return position
}

/** As records keep a place. */
export const locationText = ({ latitude, longitude }: Coordinates) => `${latitude},${longitude}`
