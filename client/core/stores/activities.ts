/*
 * Provides a store whose one action sends a confirmed or missed status through the tracks
 * collection.
 */
import { appStore, collection } from '../store'

export const useActivitiesStore = appStore(
  'common-activities',
  'modules/common/activities',
  { tracks: collection() },
  ({ tracks }) => ({ recordActivityTrack: (status: 'confirmed' | 'missed') => tracks.send('', { status }) }),
)
