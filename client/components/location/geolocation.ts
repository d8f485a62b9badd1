import { platform, type Coordinates } from '@/core/platform'
import { useMessageStore } from '@/core/stores/message'

/** The position of the device. If there is none, the user is asked to switch on the location service. */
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

/** A position in the form in which records store it. */
export const locationText = ({ latitude, longitude }: Coordinates) => `${latitude},${longitude}`
